/** The packaged program: how large its download is, and how soon it shows something. */
import { execFileSync } from 'node:child_process'
import { readdir, stat } from 'node:fs/promises'
import path from 'node:path'
import type { Figure } from './figure.ts'
import { fastest, startOrvelle } from './start.ts'
import { withFolder } from './with-folder.ts'

const PACKAGE_SCRIPT = path.resolve(import.meta.dirname, '../scripts/package.mjs')

async function megabytesOf(folder: string): Promise<number> {
  // The recursive listing gives paths relative to the folder and names subfolders too. Those are
  // left out of the sum below by the isFile check.
  const inside = await readdir(folder, { recursive: true })
  const entries = await Promise.all(inside.map((name) => stat(path.join(folder, name))))
  return entries.reduce((sum, entry) => sum + (entry.isFile() ? entry.size : 0), 0) / 1e6
}

export const benchPackage = (): Promise<Figure[]> =>
  withFolder(async (folder) => {
    const packaged = path.join(folder, 'orvelle')
    // Blocks until the script has ended and throws if it fails, so the size and the start are
    // measured on a finished package.
    execFileSync(process.execPath, [PACKAGE_SCRIPT, packaged])
    // The size of the Node executable that runs this benchmark, as the baseline for the package.
    const { size } = await stat(process.execPath)
    return [
      { name: 'size of the package', unit: 'MB', value: await megabytesOf(packaged), baseline: { name: 'Node alone', value: size / 1e6 } },
      { name: 'start to first paint', unit: 'ms', value: await fastest(() => startOrvelle(path.join(packaged, 'orvelle'))) },
    ]
  })

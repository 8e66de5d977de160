/** Where the browser keeps the user's settings: with the program's other data, unless the browser may not write there. */
import { createHash } from 'node:crypto'
import { existsSync, readdirSync } from 'node:fs'
import { cp, mkdir, rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import { snapOf } from './snap.ts'

const SETTINGS = path.join('Default', 'Local Storage')

/** The folder that a snap may write to. Programs on different data have different settings. */
function folderInSnap(snap: string, userData: string): string {
  return path.join(homedir(), 'snap', snap, 'common', `orvelle-${createHash('sha256').update(userData).digest('hex').slice(0, 12)}`)
}

function installedSnaps(): string[] {
  try {
    return readdirSync(path.join(homedir(), 'snap'))
  } catch {
    return []
  }
}

/**
 * Answers the browser's folder. If the user had another browser before, whose folder is elsewhere, his settings come along. They
 * may name patients, so nothing is left behind.
 */
export async function prepareProfileFolder(program: string, userData: string): Promise<string> {
  const usual = path.join(userData, 'browser')
  const snap = snapOf(program)
  const folder = snap ? folderInSnap(snap, userData) : usual
  // No other user may read the folder.
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const others = [usual, ...installedSnaps().map((name) => folderInSnap(name, userData))].filter((other) => other !== folder && existsSync(other))
  for (const other of others) {
    const [from, to] = [other, folder].map((each) => path.join(each, SETTINGS))
    if (existsSync(from!)) {
      await rm(to!, { recursive: true, force: true })
      await cp(from!, to!, { recursive: true })
    }
    await rm(other, { recursive: true, force: true, maxRetries: 5 })
  }
  return folder
}

/** Everything that a store has confirmed must still be there after the process has been killed at any moment. */
import { type ChildProcess, spawn } from 'node:child_process'
import { createWriteStream } from 'node:fs'
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { randomBytes, randomUUID } from 'node:crypto'
import { pipeline } from 'node:stream/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { rolldown } from 'rolldown'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ZipFile } from 'yazl'
import { setUserDataFolder } from '../../main/core/user-data-folder.ts'
import { listLibraryEntries, recordLibraryEntry, tidyLibraryStore } from '../../main/library/library-store.ts'
import { extractLibraryZip } from '../../main/library/scan-root.ts'
import { applyVolumeMeasurementsOp, loadVolumeMeasurements, tidyVolumeMeasurementsStore } from '../../main/stores/volume-store.ts'
import { lesion } from './make-lesion.ts'

const KILLS = Number(process.env.ORVELLE_STORE_KILLS ?? 12)

let userData: string
let program: string

beforeAll(async () => {
  userData = await mkdtemp(path.join(tmpdir(), 'orvelle-kill-'))
  setUserDataFolder(userData)
  program = path.join(userData, 'store-user.mjs')
  const bundle = await rolldown({ input: path.join(import.meta.dirname, 'store-user.ts'), platform: 'node', logLevel: 'silent' })
  await bundle.write({ file: program, format: 'esm' })
  await bundle.close()
})

afterAll(() => rm(userData, { recursive: true, force: true, maxRetries: 3 }))

type StoreUser = { readonly process: ChildProcess; lines(): string[]; readonly ended: Promise<unknown> }

function startStoreUser(...args: string[]): StoreUser {
  const child = spawn(process.execPath, [program, userData, ...args], { stdio: ['ignore', 'pipe', 'inherit'] })
  let output = ''
  child.stdout.on('data', (text: Buffer) => void (output += text))
  const ended = new Promise((resolve) => child.once('close', resolve))
  return { process: child, lines: () => output.split('\n').slice(0, -1), ended }
}

async function kill(user: StoreUser): Promise<void> {
  user.process.kill('SIGKILL')
  await user.ended
}

async function firstLine(user: StoreUser): Promise<void> {
  while (user.lines().length === 0) {
    expect(user.process.exitCode).toBeNull()
    await wait(1)
  }
}

test(`two processes save at once and are killed ${KILLS} times`, { timeout: 120_000 + KILLS * 500 }, async () => {
  await applyVolumeMeasurementsOp({ studyUID: '1.2.3' }, { type: 'upsertMany', records: [lesion('kept')] })
  await recordLibraryEntry({ sourceType: 'folder', sourcePath: '/studies/kept' })

  for (let killed = 0; killed < KILLS; killed += 2) {
    const users = ['a', 'b'].map((name) => startStoreUser('save', name))
    await Promise.all(users.map(firstLine))
    await Promise.all(users.map(async (user) => wait(Math.random() * 30).then(() => kill(user))))

    const { results, notice } = await loadVolumeMeasurements({ studyUID: '1.2.3' })
    const entries = await listLibraryEntries()
    expect(notice).toBeNull()
    expect(results.map(({ id }) => id).toSorted()).toEqual(['a', 'b', 'kept'])
    expect(entries).toHaveLength(3)
    for (const [index, name] of ['a', 'b'].entries()) {
      const confirmed = Number(users[index]?.lines().at(-1))
      expect(Number(results.find(({ id }) => id === name)?.name)).toBeGreaterThanOrEqual(confirmed)
      expect(Number(entries.find(({ sourcePath }) => sourcePath === `/studies/${name}`)?.displayName)).toBeGreaterThanOrEqual(confirmed)
    }
  }

  const unfinished = async () => (await readdir(userData, { recursive: true })).filter((name) => name.includes('.tmp-'))
  await writeFile(path.join(userData, 'library.json.tmp-1'), '{')
  const [study = ''] = (await readdir(userData, { recursive: true })).filter((name) => /^volume-.*\.json$/.test(name))
  await writeFile(path.join(userData, `${study}.tmp-1-${randomUUID()}`), '{')
  expect(await unfinished()).toContain('library.json.tmp-1')
  await Promise.all([tidyLibraryStore(), tidyVolumeMeasurementsStore()])
  expect(await unfinished()).toEqual([])
})

test('an extraction that was killed halfway is made anew, and then reused', async () => {
  const zipPath = path.join(userData, 'study.zip')
  const contents = Array.from({ length: 60 }, () => randomBytes(1_000_000))
  const zip = new ZipFile()
  for (const [index, content] of contents.entries()) zip.addBuffer(content, `series/${index}.dcm`, { compress: false })
  zip.end()
  await pipeline(zip.outputStream, createWriteStream(zipPath))

  const user = startStoreUser('extract', zipPath)
  await user.ended
  expect(user.process.signalCode).toBe('SIGKILL')

  const { scanRoot, entry } = await extractLibraryZip(await recordLibraryEntry({ sourceType: 'zip', sourcePath: zipPath }))
  for (const [index, content] of contents.entries()) {
    expect(content.equals(await readFile(path.join(scanRoot, 'series', `${index}.dcm`)))).toBe(true)
  }
  const folders = await readdir(path.dirname(scanRoot), { withFileTypes: true })
  expect(folders.filter((item) => item.isDirectory()).map(({ name }) => name)).toEqual([path.basename(scanRoot)])

  const onProgress = vi.fn()
  expect(await extractLibraryZip(entry, { onProgress })).toEqual({ scanRoot, entry })
  expect(onProgress).not.toHaveBeenCalled()
})

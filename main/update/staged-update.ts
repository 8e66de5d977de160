/**
 * Each version has a folder of its own under "versions", and the program's file above them knows which is its own. So an
 * update is put in place by one step, which renames the new program's file over the old one. Whenever the computer is
 * switched off, a whole program is there to start.
 */
import { randomUUID } from 'node:crypto'
import { constants, createWriteStream, existsSync, renameSync } from 'node:fs'
import { access, mkdir, mkdtemp, readdir, rename, rm, stat, utimes } from 'node:fs/promises'
import path from 'node:path'
import { pipeline } from 'node:stream/promises'
import yauzl from 'yauzl'
import { renameFolder, retryWhileBusy } from '../core/retry-while-busy.ts'
import { flushFolder } from '../stores/store-file.ts'
import { UpdateError } from './update-error.ts'

const VERSIONS = 'versions'

const FILE_TYPE = 0o170000
const REGULAR_FILE = 0o100000

/** Where a program lies, and which version of it is meant. */
type InstalledVersion = {
  readonly applicationFolder: string
  /** The program's file in that folder. */
  readonly program: string
  readonly version: string
}

/** A new program's file lies in the folder of its version until it takes the place of the old one. */
export const waitingProgram = ({ applicationFolder, program, version }: InstalledVersion) => path.join(applicationFolder, VERSIONS, version, program)

async function unpack(archive: string, folder: string): Promise<void> {
  const folders = new Set([folder])
  const zip = await yauzl.openPromise(archive)
  for await (const entry of zip.eachEntry()) {
    // The reader has refused absolute names and ways out of the folder.
    const target = path.join(folder, entry.fileName)
    if (entry.fileName.endsWith('/')) continue
    const mode = entry.externalFileAttributes >>> 16
    if (mode !== 0 && (mode & FILE_TYPE) !== REGULAR_FILE) throw new UpdateError('other', 'The update holds something other than files')
    await mkdir(path.dirname(target), { recursive: true })
    for (let parent = path.dirname(target); !folders.has(parent); parent = path.dirname(parent)) folders.add(parent)
    await pipeline(await zip.openReadStreamPromise(entry), createWriteStream(target, { mode: mode & 0o777 || 0o644, flush: true }))
  }
  for (const each of folders) await flushFolder(each)
}

/** Unpacks a version and brings all of it to the disk, where it waits to be put in place. */
export async function stageUpdate(archive: string, installed: InstalledVersion): Promise<void> {
  const { applicationFolder, program, version } = installed
  const versions = path.join(applicationFolder, VERSIONS)
  await mkdir(versions, { recursive: true })
  const unpacking = await mkdtemp(path.join(versions, '.unpacking-'))
  try {
    await unpack(archive, unpacking)
    const unpacked = path.join(unpacking, VERSIONS, version)
    await Promise.all([access(path.join(unpacking, program), constants.X_OK), access(unpacked)]).catch(() => {
      throw new UpdateError('other', `The update holds no program of version ${version}`)
    })
    // A folder that is there already is whole, and another copy of the program may have put it in place.
    const ready = path.join(versions, version)
    if (!existsSync(ready)) await renameFolder(unpacked, ready)
    await flushFolder(versions)
    await retryWhileBusy(() => rename(path.join(unpacking, program), waitingProgram(installed)))
    await flushFolder(ready)
  } finally {
    await rm(unpacking, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** Synchronous, because it runs at the very end of the process. Fails on Windows as long as the old program runs. */
export function putInPlace(installed: InstalledVersion): void {
  renameSync(waitingProgram(installed), path.join(installed.applicationFolder, installed.program))
}

/** How long a version stays after its last start. Another copy of the program may still run it, or install it when it ends. */
const UNUSED_MS = 24 * 60 * 60 * 1000

/** Call at start-up, with the version that runs. Removes the others, and what a run that was killed has left behind. */
export async function removeUpdateLeftovers({ applicationFolder, program, version }: InstalledVersion, downloadFolder: string): Promise<void> {
  await rm(downloadFolder, { recursive: true, force: true })
  const versions = path.join(applicationFolder, VERSIONS)
  const now = new Date()
  await utimes(path.join(versions, version), now, now)
  // After a power cut the old program could be back under its name. So the new one is brought to the disk before the old version goes.
  await flushFolder(applicationFolder)
  for (const name of await readdir(versions)) {
    if (name === version) continue
    const folder = path.join(versions, name)
    const waiting = path.join(folder, program)
    const isWaiting = existsSync(waiting)
    if (now.getTime() - (await stat(folder)).mtimeMs < UNUSED_MS) continue
    // Another copy of the program may be putting this file in place just now. Then this fails, and the version stays.
    if (isWaiting) await rm(waiting)
    // Renamed first, so that a folder with the name of a version is always whole.
    const removed = path.join(versions, `.removed-${randomUUID()}`)
    await rename(folder, removed)
    await rm(removed, { recursive: true, force: true })
  }
}

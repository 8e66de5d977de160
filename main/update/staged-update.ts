/**
 * Each version has a folder of its own under "versions", and the program's file above them knows which is its own. So an
 * update is put in place by one step, which renames the new program's file over the old one. Whenever the computer is
 * switched off, a whole program is there to start.
 *
 * Until then that file waits in the folder of its version. Several copies of the program may run, each with its own data, and
 * each may fetch an update. They need not know of each other, because only the newest version is ever put in place.
 */
import { randomUUID } from 'node:crypto'
import { constants, createWriteStream, existsSync, readdirSync, renameSync, utimesSync } from 'node:fs'
import { access, mkdir, mkdtemp, readdir, rename, rm, stat, utimes } from 'node:fs/promises'
import path from 'node:path'
import { pipeline } from 'node:stream/promises'
import semver from 'semver'
import yauzl from 'yauzl'
import { renameFolder, retryWhileBusy } from '../core/retry-while-busy.ts'
import { flushFolder } from '../stores/store-file.ts'
import { isInUse, markInUse } from './file-use.ts'
import { UpdateError } from './update-error.ts'

const VERSIONS = 'versions'
/** Every version has this file, by which its folder is told from one of the user's. A version that runs never reads it. */
const MARK = 'host/put-in-place.js'

const FILE_TYPE = 0o170000
const REGULAR_FILE = 0o100000

/** Where a program lies. */
type Installation = {
  readonly applicationFolder: string
  /** The program's file in that folder. */
  readonly program: string
}

const versionFolder = (applicationFolder: string, version: string) => path.join(applicationFolder, VERSIONS, version)
const isVersion = (applicationFolder: string, name: string) =>
  semver.valid(name) === name && existsSync(path.join(versionFolder(applicationFolder, name), MARK))

/** All versions that are there, the newest first. */
function versionsIn(applicationFolder: string): string[] {
  const versions = path.join(applicationFolder, VERSIONS)
  const names = existsSync(versions) ? readdirSync(versions) : []
  return names.filter((name) => isVersion(applicationFolder, name)).toSorted(semver.rcompare)
}

/** The newest version that is there, whether it runs, is in place or waits. */
export const newestVersion = (applicationFolder: string): string | undefined => versionsIn(applicationFolder)[0]

const programOf = ({ applicationFolder, program }: Installation, version: string) => path.join(versionFolder(applicationFolder, version), program)

/** The new program's file if an update waits to be put in place. */
export function waitingProgram(installation: Installation): string | undefined {
  const newest = newestVersion(installation.applicationFolder)
  const waiting = newest && programOf(installation, newest)
  return waiting && existsSync(waiting) ? waiting : undefined
}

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
export async function stageUpdate(archive: string, installation: Installation, version: string): Promise<void> {
  const { applicationFolder, program } = installation
  const versions = path.join(applicationFolder, VERSIONS)
  await mkdir(versions, { recursive: true })
  const unpacking = await mkdtemp(path.join(versions, '.unpacking-'))
  try {
    await unpack(archive, unpacking)
    const unpacked = programOf({ applicationFolder: unpacking, program }, version)
    const hasProgram = await access(path.join(unpacking, program), constants.X_OK).then(() => true, () => false)
    if (!hasProgram || !isVersion(unpacking, version)) throw new UpdateError('other', `The update holds no program of version ${version}`)
    await retryWhileBusy(() => rename(path.join(unpacking, program), unpacked))
    await flushFolder(path.dirname(unpacked))
    // All of the version comes by this one step. So one that is there already is whole, and nothing of this one is mixed with it.
    const isThere = () => isVersion(applicationFolder, version)
    if (!isThere()) {
      await renameFolder(path.dirname(unpacked), versionFolder(applicationFolder, version)).catch((error: unknown) => {
        if (!isThere()) throw error
      })
    }
    await flushFolder(versions)
  } finally {
    await rm(unpacking, { recursive: true, force: true, maxRetries: 5 })
  }
}

/**
 * Puts the newest version in place if it waits. Synchronous, because it runs at the very end of the process. Fails on Windows
 * as long as the old program runs.
 */
export function putInPlace(installation: Installation): void {
  const { applicationFolder, program } = installation
  const waiting = waitingProgram(installation)
  if (!waiting) return
  const replaced = versionsIn(applicationFolder).find((version) => !existsSync(programOf(installation, version)))
  try {
    // The old program may just be starting once more, and not have said yet that it needs its version. So that stays for a day.
    if (replaced) utimesSync(versionFolder(applicationFolder, replaced), new Date(), new Date())
  } catch {
    // Only the folder's owner can do this, and the update matters more.
  }
  renameSync(waiting, path.join(applicationFolder, program))
}

/** How long a version stays after its last start or its replacement, and unpacked files stay that nobody has finished. */
const UNUSED_MS = 24 * 60 * 60 * 1000

/** Keeps other copies of the program from removing the version that this process runs. */
export const keepVersion = (applicationFolder: string, version: string) => markInUse(path.join(versionFolder(applicationFolder, version), MARK))

const TEMPORARY_FOLDER = /^\.(?:unpacking-\w{6}|removed-[\da-f-]{36})$/

/** Call at start-up, with the version that runs. Removes those that no copy of the program needs, and what a run that was killed has left behind. */
export async function removeUpdateLeftovers(installation: Installation, version: string, downloadFolder: string): Promise<void> {
  const { applicationFolder } = installation
  await rm(downloadFolder, { recursive: true, force: true })
  const versions = path.join(applicationFolder, VERSIONS)
  const now = new Date()
  await utimes(path.join(versions, version), now, now)
  // After a power cut the old program could be back under its name. So the new one is brought to the disk before the old version goes.
  await flushFolder(applicationFolder)
  for (const name of await readdir(versions)) {
    const folder = path.join(versions, name)
    const isTemporary = TEMPORARY_FOLDER.test(name)
    if (name === version || !(isTemporary || isVersion(applicationFolder, name))) continue
    if (now.getTime() - (await stat(folder)).mtimeMs < UNUSED_MS) continue
    if (!isTemporary && isInUse(path.join(folder, MARK))) continue
    const waiting = programOf(installation, name)
    if (waiting === waitingProgram(installation)) continue
    // Without its program's file this version can no longer be put in place.
    if (existsSync(waiting)) await rm(waiting)
    // Renamed first, so that a folder with the name of a version is always whole.
    const removed = path.join(versions, `.removed-${randomUUID()}`)
    await rename(folder, removed)
    await rm(removed, { recursive: true, force: true })
  }
}

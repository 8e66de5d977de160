/**
 * A downloaded version waits unpacked inside the program's own folder, and replaces the running one when that has ended.
 * Being on the same disk already, its files only need to be renamed.
 */
import { constants, createWriteStream, existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { access, mkdir, rename, rm, stat } from 'node:fs/promises'
import path from 'node:path'
import { pipeline } from 'node:stream/promises'
import yauzl from 'yauzl'
import { UpdateError } from './update-error.ts'

const UNPACKING = '.update-unpacking'
const WAITING = '.update'
const PREVIOUS = '.previous'

const FILE_TYPE = 0o170000
const REGULAR_FILE = 0o100000

/** @param program the program's file, relative to its folder */
export async function stageUpdate(archive: string, applicationFolder: string, program: string): Promise<void> {
  const unpacking = path.join(applicationFolder, UNPACKING)
  await rm(unpacking, { recursive: true, force: true })
  try {
    const zip = await yauzl.openPromise(archive)
    for await (const entry of zip.eachEntry()) {
      // The reader has refused absolute names and ways out of the folder.
      const target = path.join(unpacking, entry.fileName)
      if (entry.fileName.endsWith('/')) continue
      const mode = entry.externalFileAttributes >>> 16
      if (mode !== 0 && (mode & FILE_TYPE) !== REGULAR_FILE) throw new UpdateError('other', 'The update holds something other than files')
      await mkdir(path.dirname(target), { recursive: true })
      await pipeline(await zip.openReadStreamPromise(entry), createWriteStream(target, { mode: mode & 0o777 || 0o644 }))
    }
    await access(path.join(unpacking, program), constants.X_OK).catch(() => {
      throw new UpdateError('other', 'The update holds no program')
    })
    await rm(path.join(applicationFolder, WAITING), { recursive: true, force: true })
    await rename(unpacking, path.join(applicationFolder, WAITING))
  } finally {
    await rm(unpacking, { recursive: true, force: true })
  }
}

/** A younger folder may belong to a second running copy of the program, which will install the update when it ends. */
const LEFT_BEHIND_MS = 24 * 60 * 60 * 1000

/** Call at start-up. Removes the version before this one, and what a run that was killed has left behind. */
export async function removeUpdateLeftovers(applicationFolder: string, downloadFolder: string): Promise<void> {
  await rm(downloadFolder, { recursive: true, force: true })
  await rm(path.join(applicationFolder, PREVIOUS), { recursive: true, force: true })
  for (const name of [UNPACKING, WAITING]) {
    const left = path.join(applicationFolder, name)
    const status = await stat(left).catch(() => undefined)
    if (status && Date.now() - status.mtimeMs > LEFT_BEHIND_MS) await rm(left, { recursive: true, force: true })
  }
}

/** Synchronous, because it runs at the very end of the process. Puts the old version back when it fails. */
export function applyStagedUpdate(applicationFolder: string): void {
  const inFolder = (...names: string[]) => path.join(applicationFolder, ...names)
  if (!existsSync(inFolder(WAITING))) return
  const moved: [from: string, to: string][] = []
  const move = (from: string, to: string) => {
    renameSync(from, to)
    moved.push([from, to])
  }
  try {
    rmSync(inFolder(PREVIOUS), { recursive: true, force: true })
    mkdirSync(inFolder(PREVIOUS))
    for (const name of readdirSync(inFolder(WAITING))) {
      // Only files that the new version also has are replaced: the user may keep others in the folder.
      if (existsSync(inFolder(name))) move(inFolder(name), inFolder(PREVIOUS, name))
      move(inFolder(WAITING, name), inFolder(name))
    }
  } catch (error) {
    for (const [from, to] of moved.toReversed()) renameSync(to, from)
    throw error
  } finally {
    rmSync(inFolder(WAITING), { recursive: true, force: true })
  }
}

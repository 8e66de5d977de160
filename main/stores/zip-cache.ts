/** Keeps extracted archives, each in a folder that is used again while the archive is unchanged. The least recently used go first. */
import { randomUUID } from 'node:crypto'
import { access, mkdir, readdir, rm, stat, statfs, utimes } from 'node:fs/promises'
import path from 'node:path'
import type { LibraryEntry } from '#shared/studies/library-records.ts'
import { untilAborted } from '#shared/until-aborted.ts'
import { isUnderRoot } from '../access/path-key.ts'
import { isOpenStudyRoot } from '../access/read-allowlist.ts'
import { renameFolder } from '../core/retry-while-busy.ts'
import { OWN_FOLDER, userDataFolder } from '../core/user-data-folder.ts'
import { hasSettled, noteSettling, removeWithNote } from './settling-folder.ts'
import { writerLock } from './writer-lock.ts'
import { type ExtractionOptions, extractZipEntriesSafely } from './zip-extraction.ts'
import { ZipExtractGuardError } from './zip-guard-error.ts'
import { isSameZip, readZipState, type ZipState } from './zip-state.ts'

const GiB = 1024 ** 3
const MAX_CACHE_ENTRIES = 10
const MAX_CACHE_BYTES = 8 * GiB
const DISK_RESERVE = GiB / 2
const ZIP_CACHE_MAX_AGE_MS = 30 * 24 * 60 * 60 * 1000

/** Marks a folder that is still being filled. */
const UNFINISHED = '.unfinished'

const cacheRoot = () => path.join(userDataFolder(), 'cache', 'zip')

/** There is no time limit, because another copy of the program may extract an archive for minutes. The user can cancel. */
const inLine = writerLock(cacheRoot, Infinity)

const sizes = new Map<string, number>()
/** By history entry. The entry itself names the extraction a moment later, and another window may ask for it before that. */
const extracted = new Map<string, ExtractedZip>()

function isInCache(folder: string): boolean {
  return isUnderRoot(path.dirname(path.resolve(folder)), cacheRoot())
}

async function removeExtraction(folder: string): Promise<void> {
  await removeWithNote(folder)
  sizes.delete(folder)
}

/** A folder that another program keeps open cannot be removed now; a later call tries again. */
async function removeIfPossible(folder: string): Promise<boolean> {
  return removeExtraction(folder).then(() => true, () => false)
}

async function sizeOf(folder: string): Promise<number> {
  const known = sizes.get(folder)
  if (known !== undefined) return known
  const items = await readdir(folder, { recursive: true, withFileTypes: true })
  const files = items.filter((item) => item.isFile()).map((item) => stat(path.join(item.parentPath, item.name)))
  const size = (await Promise.all(files)).reduce((sum, file) => sum + file.size, 0)
  sizes.set(folder, size)
  return size
}

async function foldersInCache(): Promise<string[]> {
  try {
    const items = await readdir(cacheRoot(), { withFileTypes: true })
    return items.filter((item) => item.isDirectory()).map((item) => path.join(cacheRoot(), item.name))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return []
    throw error
  }
}

type Extraction = { readonly folder: string; readonly lastUsedMs: number }

/** The extracted archives. The one that has not been used for longest comes first. */
async function listExtractions(): Promise<Extraction[]> {
  const folders = (await foldersInCache()).filter((folder) => !folder.endsWith(UNFINISHED))
  const extractions = folders.map(async (folder) => ({ folder, lastUsedMs: (await stat(folder)).mtimeMs }))
  return (await Promise.all(extractions)).toSorted((a, b) => a.lastUsedMs - b.lastUsedMs)
}

/** Only one extraction runs at a time. So before one starts, any unfinished folder is left over from a crash. */
async function removeUnfinished(): Promise<void> {
  for (const folder of await foldersInCache()) if (folder.endsWith(UNFINISHED)) await rm(folder, { recursive: true, force: true, maxRetries: 5 })
}

async function freeBytes(): Promise<number> {
  const { bavail, bsize } = await statfs(cacheRoot())
  return bavail * bsize - DISK_RESERVE
}

/** Removes old extractions until there is room. Those that a window has open can neither be removed nor count towards the limits. */
async function makeRoom(bytes: number): Promise<void> {
  const others = (await listExtractions()).filter(({ folder }) => !isOpenStudyRoot(folder))
  let count = others.length
  let used = 0
  for (const { folder } of others) used += await sizeOf(folder)
  let free = await freeBytes()
  const hasRoom = () => count < MAX_CACHE_ENTRIES && used + bytes <= MAX_CACHE_BYTES && free >= bytes

  for (const { folder } of others) {
    if (hasRoom()) return
    const size = await sizeOf(folder)
    if (!(await removeIfPossible(folder))) continue
    used -= size
    count--
    free = await freeBytes()
  }
  if (!hasRoom()) throw new ZipExtractGuardError('ZIP_NO_ROOM')
}

type ExtractedZip = {
  readonly folder: string
  /** Undefined when some entries could not be extracted. Then the next open extracts the archive again, and reports it again. */
  readonly state?: ZipState
  /** The names of entries that could not be extracted. */
  readonly lost: readonly string[]
}

/** What the history's entry says of the last extraction. */
type KnownExtraction = Pick<LibraryEntry, 'id' | 'cacheDir' | 'zipMtimeMs' | 'zipContents'>

async function reusableFolder(known: KnownExtraction, current: ZipState): Promise<string | undefined> {
  const { folder, state = {} } = extracted.get(known.id) ?? { folder: known.cacheDir, state: known }
  if (!folder || !isSameZip(state, current) || !isInCache(folder)) return undefined
  const isThere = await access(folder).then(() => true, () => false)
  return isThere && (await hasSettled(folder)) ? folder : undefined
}

async function extractAnew(zipPath: string, id: string, state: ZipState, options: ExtractionOptions): Promise<ExtractedZip> {
  const usual = path.join(cacheRoot(), id)
  if (!isInCache(usual)) throw new Error('The extraction would leave the cache')
  // A window may still have an earlier state of the archive open, whose files must stay.
  const folder = isOpenStudyRoot(usual) ? `${usual}-${randomUUID()}` : usual
  const unfinished = folder + UNFINISHED
  await removeUnfinished()
  await removeExtraction(folder)
  await mkdir(unfinished, OWN_FOLDER)
  try {
    const { bytes, lost } = await extractZipEntriesSafely(zipPath, unfinished, { ...options, makeRoom })
    await noteSettling(folder)
    await renameFolder(unfinished, folder)
    sizes.set(folder, bytes)
    return { folder, lost, ...(lost.length === 0 && { state }) }
  } catch (error) {
    await rm(unfinished, { recursive: true, force: true, maxRetries: 5 })
    throw error
  }
}

async function extractOrReuse(
  zipPath: string,
  known: KnownExtraction,
  state: ZipState,
  options: ExtractionOptions,
): Promise<ExtractedZip> {
  options.signal?.throwIfAborted()
  const folder = await reusableFolder(known, state)
  const extraction = folder ? { folder, state, lost: [] } : await extractAnew(zipPath, known.id, state, options)
  extracted.set(known.id, extraction)
  const now = new Date()
  await utimes(extraction.folder, now, now).catch(() => {
    // The extraction seems older than it is, and is only removed earlier than others.
  })
  return extraction
}

type RunningExtraction = {
  readonly result: Promise<ExtractedZip>
  readonly stop: AbortController
  readonly listeners: Set<ExtractionOptions>
}

const running = new Map<string, RunningExtraction>()

function startExtraction(key: string, zipPath: string, known: KnownExtraction, state: ZipState): RunningExtraction {
  const stop = new AbortController()
  const listeners = new Set<ExtractionOptions>()
  const onProgress: ExtractionOptions['onProgress'] = (written, files) => {
    for (const listener of listeners) listener.onProgress?.(written, files)
  }
  const result = inLine(() => extractOrReuse(zipPath, known, state, { onProgress, signal: stop.signal }))
  const extraction = { result, stop, listeners }
  running.set(key, extraction)
  const forget = () => {
    if (running.get(key) === extraction) running.delete(key)
  }
  result.then(forget, forget)
  return extraction
}

/** Requests for the same archive share one extraction, which stops when none of them waits for it any more. */
export async function ensureZipExtracted(
  zipPath: string,
  known: KnownExtraction,
  options: Pick<ExtractionOptions, 'signal' | 'onProgress'> = {},
): Promise<ExtractedZip> {
  const state = await readZipState(zipPath)
  const key = `${known.id}|${state.zipMtimeMs}|${state.zipContents}`
  const shared = running.get(key)
  const extraction = shared && !shared.stop.signal.aborted ? shared : startExtraction(key, zipPath, known, state)
  extraction.listeners.add(options)
  try {
    return await (options.signal ? untilAborted(options.signal, extraction.result) : extraction.result)
  } finally {
    extraction.listeners.delete(options)
    if (extraction.listeners.size === 0) extraction.stop.abort()
  }
}

/** Removes extractions that were not used for a month. Answers how many. */
export function sweepExpiredZipCaches(now = Date.now()): Promise<number> {
  return inLine(async () => {
    await removeUnfinished()
    let removed = 0
    for (const { folder, lastUsedMs } of await listExtractions()) {
      if (now - lastUsedMs < ZIP_CACHE_MAX_AGE_MS || isOpenStudyRoot(folder)) continue
      if (await removeIfPossible(folder)) removed++
    }
    return removed
  })
}

/** The window that has asked for an extraction opens it a moment later. */
const ABOUT_TO_OPEN_MS = 60_000

/** Removes the extractions of entries that the history no longer has. Answers false if any must stay for now, as a window has it open. */
export async function removeForgottenExtractions(known: readonly string[], now = Date.now()): Promise<boolean> {
  // Most users open no archives, and need no lock for them.
  if ((await foldersInCache()).length === 0) return true
  return inLine(async () => {
    const forgotten = (await listExtractions()).filter(({ folder }) => !known.some((id) => path.basename(folder).startsWith(id)))
    let areAllGone = true
    for (const { folder, lastUsedMs } of forgotten) {
      const isInUse = now - lastUsedMs < ABOUT_TO_OPEN_MS || isOpenStudyRoot(folder)
      if (isInUse || !(await removeIfPossible(folder))) areAllGone = false
    }
    return areAllGone
  })
}

export function clearZipCache(): Promise<void> {
  return inLine(async () => {
    await rm(cacheRoot(), { recursive: true, force: true, maxRetries: 5 })
    sizes.clear()
    extracted.clear()
  })
}

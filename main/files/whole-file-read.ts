/** Whole files for the pages, read once and kept in memory; what a page waits for goes before what is read ahead. */
import { stat } from 'node:fs/promises'
import { OPTICAL_READ_ABORTED } from '#shared/errors/read-aborted.ts'
import { SOURCE_CHANGED } from '#shared/errors/source-changed.ts'
import { isSameObject, type ListedObject } from '#shared/images/listed-object.ts'
import { systemPath } from '../../workers/header-parse/raw-names.ts'
import { allowedPath, assertPathAllowedForRead } from '../access/read-allowlist.ts'
import { currentWindowId } from '../core/window-scope.ts'
import { readFileBytes } from './file-bytes.ts'
import { objectInFile } from './object-in-file.ts'
import { noteFileRead } from './open-read-stats.ts'
import { cacheFileBytes, currentReadGuard, dropCachedFile, getCachedFileBytes, peekCachedFileBytes } from './read-cache.ts'
import { noteFound, tellIfGone, tellReplaced } from './source-changes.ts'

/** Reading ahead rests until no page has asked for a file for this long. */
const QUIET_MS = 100

/** Bytes that were kept from an earlier read serve only a reader who finds in them what he expects. */
export type IsExpected = (bytes: Uint8Array) => boolean

type RunningRead = { readonly bytes: Promise<Uint8Array>; readonly isCurrent: () => boolean }

/** Some files are not read directly: those on an open disc wait in the line of its drive. */
type FindReader = (file: string) => OwnReader | undefined

/** It also notes how fast its files came. */
type OwnReader = { read(file: string, isExpected: IsExpected): Promise<Uint8Array> }

let findReader: FindReader = () => undefined

export function setOwnReaders(find: FindReader): void {
  findReader = find
}

const running = new Map<string, RunningRead>()
let pageReads = 0
let lastPageRead = -Infinity

/**
 * The only way in which pages get anything of a file. Fails for what the window may not read, with `SOURCE_CHANGED` when
 * the file holds another object than the one listed, and with `OPTICAL_READ_ABORTED` when the window has opened something
 * else meanwhile.
 */
export async function readWholeFile(filePath: string, listed: ListedObject): Promise<Uint8Array> {
  const isExpected: IsExpected = (bytes) => isSameObject(listed, objectInFile(bytes))
  pageReads++
  const started = performance.now()
  const held = peekCachedFileBytes(filePath)
  const isHeld = held !== undefined && isExpected(held)
  try {
    const bytes = await readOnce(filePath, isExpected)
    if (!isExpected(bytes)) {
      // Where only a DICOMDIR was wrong, the file's header will put the list right.
      if (!listed.isUnread) tellReplaced(filePath)
      throw new Error(SOURCE_CHANGED)
    }
    noteFound(filePath)
    const read = { bytes: bytes.length, file: filePath, series: listed.seriesInstanceUID }
    if (isHeld) noteFileRead({ ...read, src: 'ram', ms: 0 })
    else if (!findReader(filePath)) noteFileRead({ ...read, src: 'cd', ms: performance.now() - started })
    return bytes
  } catch (error) {
    void tellIfGone(filePath, error)
    throw error
  } finally {
    pageReads--
    lastPageRead = performance.now()
  }
}

/**
 * Whether the file has another length than a page has got of it, as one has that is still being copied. Memory then drops what it
 * holds of the file. On a disc no file changes.
 */
export async function hasGrown(filePath: string, length: number): Promise<boolean> {
  const realPath = findReader(filePath) ? undefined : await allowedPath(filePath)
  const status = realPath === undefined ? undefined : await stat(systemPath(realPath)).catch(() => undefined)
  if (!status || status.size === length) return false
  dropCachedFile(filePath)
  return true
}

/** Fills the cache while the pages ask for nothing. Answers undefined once the signal has fired. */
export async function readAhead(filePath: string, signal: AbortSignal): Promise<Uint8Array | undefined> {
  while (!signal.aborted && !isQuiet()) {
    await new Promise((resolve) => setTimeout(resolve, QUIET_MS))
  }
  return signal.aborted ? undefined : readOnce(filePath, () => true)
}

function isQuiet(): boolean {
  return pageReads === 0 && performance.now() - lastPageRead >= QUIET_MS
}

async function readOnce(filePath: string, isExpected: IsExpected): Promise<Uint8Array> {
  const findCached = () => {
    const bytes = getCachedFileBytes(filePath)
    return bytes && isExpected(bytes) ? bytes : undefined
  }
  const cached = findCached()
  const reader = cached ? undefined : findReader(filePath)
  if (cached || reader) await assertPathAllowedForRead(filePath)
  if (cached) return cached
  // Reading ahead may have brought the file into memory while its path was checked.
  if (reader) return findCached() ?? reader.read(filePath, isExpected)
  const key = `${currentWindowId()}\0${filePath}`
  const known = running.get(key)
  // A read that began before the window opened its source again will fail, so only a current one is shared.
  if (known?.isCurrent()) return known.bytes
  const isCurrent = currentReadGuard()
  const read = { bytes: readAndKeep(filePath, isCurrent), isCurrent }
  running.set(key, read)
  const forget = () => void (running.get(key) === read && running.delete(key))
  read.bytes.then(forget, forget)
  return read.bytes
}

async function readAndKeep(filePath: string, isCurrent: () => boolean): Promise<Uint8Array> {
  const realPath = await allowedPath(filePath)
  // When the window has opened something else, its old files are forbidden too; "aborted" is the true reason then.
  if (!isCurrent()) throw new Error(OPTICAL_READ_ABORTED)
  if (realPath === undefined) throw new Error('PATH_NOT_GRANTED')
  const bytes = await readFileBytes(realPath)
  if (!isCurrent()) throw new Error(OPTICAL_READ_ABORTED)
  cacheFileBytes(filePath, bytes)
  return bytes
}

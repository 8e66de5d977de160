/**
 * Whole files in memory, so that what a page asks for again costs no read. All windows share one budget; each sees
 * only its own files.
 */
import { totalmem } from 'node:os'
import { currentWindowId, perWindow } from '../core/window-scope.ts'

/** On a small computer the images themselves need the memory more. */
const SHARE_OF_MEMORY = 1 / 8
const MAX_CACHE_BYTES = Math.min(512 * 1024 * 1024, totalmem() * SHARE_OF_MEMORY)
const MAX_CACHE_ENTRIES = 2048
const MAX_PINNED_PATHS = 1024
const NEARLY_FULL = 0.9

type WindowReads = {
  readonly windowId: number
  /** Goes up with every clear: a read that began before must not store its bytes. */
  generation: number
  pinned: ReadonlySet<string>
}

/** The bytes of each file, by window and path. The file that has not been used for longest comes first. */
const files = new Map<string, Uint8Array>()
let heldBytes = 0

const reads = perWindow<WindowReads>(() => ({ windowId: currentWindowId(), generation: 0, pinned: new Set() }), forgetReads)

const keyOf = (filePath: string): string => `${reads().windowId}\0${filePath}`

export function getCachedFileBytes(filePath: string): Uint8Array | undefined {
  const key = keyOf(filePath)
  const bytes = files.get(key)
  if (bytes) {
    files.delete(key)
    files.set(key, bytes)
  }
  return bytes
}

/** Does not count as use: the file is dropped as early as without it. */
export function peekCachedFileBytes(filePath: string): Uint8Array | undefined {
  return files.get(keyOf(filePath))
}

/** Keeps the bytes as they are; nobody may change them afterwards. */
export function cacheFileBytes(filePath: string, bytes: Uint8Array): void {
  const key = keyOf(filePath)
  drop(key)
  if (bytes.length > MAX_CACHE_BYTES) return
  files.set(key, bytes)
  heldBytes += bytes.length
  while (heldBytes > MAX_CACHE_BYTES || files.size > MAX_CACHE_ENTRIES) drop(oldestUnpinned() ?? key)
}

/** The file will be read again. */
export const dropCachedFile = (filePath: string): void => drop(keyOf(filePath))

function oldestUnpinned(): string | undefined {
  const pins = [...reads.all().values()].map(({ pinned }) => pinned)
  for (const key of files.keys()) if (!pins.some((pinned) => pinned.has(key))) return key
  return undefined
}

function drop(key: string): void {
  heldBytes -= files.get(key)?.length ?? 0
  files.delete(key)
}

/** Reading ahead stops at this point, before it pushes out the images that the user is viewing. */
export function isFileReadCacheNearlyFull(): boolean {
  return heldBytes >= MAX_CACHE_BYTES * NEARLY_FULL || files.size >= MAX_CACHE_ENTRIES * NEARLY_FULL
}

/** Take the guard before a read and store the bytes only while it answers true. */
export function currentReadGuard(): () => boolean {
  const state = reads()
  const { generation } = state
  return () => state.generation === generation
}

/** These files, and no others of the window, stay in memory for as long as an advanced window needs them. */
export function pinFilePaths(filePaths: readonly string[]): void {
  const pinned = new Set<string>()
  for (const filePath of filePaths) {
    if (pinned.size === MAX_PINNED_PATHS) break
    if (filePath.trim() !== '') pinned.add(keyOf(filePath))
  }
  reads().pinned = pinned
}

export function unpinAllFilePaths(): void {
  reads().pinned = new Set()
}

export function clearFileReadCache(allWindows = false): void {
  if (allWindows) for (const state of reads.all().values()) forgetReads(state)
  else forgetReads(reads())
}

function forgetReads(state: WindowReads): void {
  state.generation++
  state.pinned = new Set()
  for (const key of files.keys()) if (key.startsWith(`${state.windowId}\0`)) drop(key)
}

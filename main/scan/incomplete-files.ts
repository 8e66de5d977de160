/**
 * Files that somebody was still copying during the scan were refused, or listed as damaged. They are read again once they have
 * changed, so that a series does not lack images which are there by now.
 */
import { stat } from 'node:fs/promises'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { systemPath } from '../../workers/header-parse/raw-names.ts'
import { allowedPath } from '../access/read-allowlist.ts'
import { perWindow } from '../core/window-scope.ts'
import { dropCachedFile } from '../files/read-cache.ts'
import { mergeInstance } from '../headers/merge-instance.ts'
import { readHeaders } from '../headers/read-headers.ts'
import type { ScanFeed } from './scan-feed.ts'

type EndedScan = {
  readonly feed: ScanFeed
  readonly signal: AbortSignal
  /** Each file with its state when it was last read again. During the scan it may have changed at any time, so none is known then. */
  readonly files: Map<string, string | undefined>
  isReading: boolean
}

const ended = perWindow<{ scan?: EndedScan | undefined }>(() => ({}))

/** Call when the scan has sent all that it has found. */
export function keepIncompleteFiles(feed: ScanFeed, signal: AbortSignal): void {
  const files = new Map<string, undefined>()
  for (const filePath of feed.omissions.incomplete()) files.set(filePath, undefined)
  for (const { filePath, isDamaged } of feed.records()) if (isDamaged) files.set(filePath, undefined)
  // Most scans have no such files, and their records need not stay in memory.
  if (files.size === 0 || signal.aborted) return
  const own = ended()
  const scan = { feed, signal, files, isReading: false }
  own.scan = scan
  signal.addEventListener('abort', () => own.scan === scan && (own.scan = undefined), { once: true })
}

/** Adds the files that can be listed by now to the page's list. */
export async function readIncompleteFiles(): Promise<void> {
  const { scan } = ended()
  if (!scan || scan.isReading) return
  scan.isReading = true
  try {
    await readChanged(scan)
  } catch (error) {
    if (!scan.signal.aborted) throw error
  } finally {
    scan.isReading = false
  }
}

async function readChanged({ feed, signal, files }: EndedScan): Promise<void> {
  const changed: { filePath: string }[] = []
  for (const [filePath, before] of files) {
    signal.throwIfAborted()
    const now = await stateOf(filePath)
    if (now === undefined || now === before) continue
    files.set(filePath, now)
    // Images are read ahead, and memory would give the header of the incomplete file.
    dropCachedFile(filePath)
    changed.push({ filePath })
  }
  const found: InstanceRecord[] = []
  await readHeaders([changed], signal, (_, { instance }) => {
    // One that is listed already gains nothing before it is whole.
    if (instance && (!instance.isDamaged || !feed.get(instance.filePath))) found.push(instance)
  })
  if (found.length === 0) return
  const isFromSource = await feed.look()
  const added = found.filter(({ filePath }) => isFromSource(filePath))
  if (added.length === 0) return
  for (const instance of added) {
    if (!instance.isDamaged) files.delete(instance.filePath)
    feed.omissions.admit(instance.filePath)
    feed.put(mergeInstance(feed.get(instance.filePath), instance))
  }
  await feed.flush('complete')
}

/** Undefined while there is no such file. A copy may be given the time of its original, but not that of its last change. */
async function stateOf(filePath: string): Promise<string | undefined> {
  const realPath = await allowedPath(filePath)
  const status = realPath === undefined ? undefined : await stat(systemPath(realPath)).catch(() => undefined)
  return status?.isFile() ? `${status.size} ${status.mtimeMs} ${status.ctimeMs}` : undefined
}

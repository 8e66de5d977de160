/** After a DICOMDIR has listed the images, their headers tell the rest: frames, positions, phases. */
import { setTimeout as delay } from 'node:timers/promises'
import type { InstanceRecord } from '#shared/instance-record.ts'
import { MAX_SCAN_FILES } from '#shared/limits.ts'
import { reportMainIssue } from '../core/issue-reporter.ts'
import { walkFiles } from '../files/walk-files.ts'
import { mergeInstance } from '../headers/merge-instance.ts'
import { readHeaders, type HeaderFile } from '../headers/read-headers.ts'
import { prefetchImages } from './folder-prefetch.ts'
import type { ScanFeed } from './scan-feed.ts'
import type { ScanOptions } from './scan-options.ts'

/** The first image comes first. */
const START_DELAY_MS = 300

/**
 * Reads the header of every listed file, the largest series first, then those of all other files below the folder: a
 * DICOMDIR need not name everything, and may be that of one copied disc among several. Ends when the signal fires.
 */
export async function readHeadersOfDicomdir(
  listed: readonly InstanceRecord[],
  folder: string,
  feed: ScanFeed,
  options: ScanOptions,
): Promise<void> {
  const { signal, maxFiles = MAX_SCAN_FILES } = options
  try {
    await delay(START_DELAY_MS, undefined, { signal })
    await readListed(listed, feed, signal)
    await readUnlisted(folder, maxFiles - listed.length, feed, signal)
    await feed.flush('complete')
    await prefetchImages(feed.records(), signal, options.onPrefetch)
  } catch (error) {
    if (!signal.aborted) throw error
  }
}

async function readListed(listed: readonly InstanceRecord[], feed: ScanFeed, signal: AbortSignal): Promise<void> {
  const bySeries = groupBySeries(listed)
  const unread = new Map([...bySeries].map(([seriesUID, records]) => [seriesUID, records.length]))
  const batches = [...bySeries.values()].toSorted((a, b) => b.length - a.length)
  await readHeaders<InstanceRecord>(batches, signal, (record, { instance }) => {
    // A file that gives no record keeps its place: the page that opens it says what is wrong.
    if (instance) feed.put(mergeInstance(record, instance))
    feed.countFile()
    const { seriesInstanceUID: seriesUID = '' } = record
    const left = (unread.get(seriesUID) ?? 0) - 1
    unread.set(seriesUID, left)
    if (left === 0) feed.countSeries(seriesUID, bySeries.size)
  })
}

async function readUnlisted(folder: string, maxFiles: number, feed: ScanFeed, signal: AbortSignal): Promise<void> {
  async function* unlistedFiles(): AsyncGenerator<HeaderFile[], void> {
    let left = maxFiles
    for await (const batch of walkFiles(folder, () => {})) {
      const files = batch.filter((filePath) => !feed.get(filePath)).slice(0, left)
      left -= files.length
      yield files.map((filePath) => ({ filePath }))
      if (left === 0) return
    }
  }
  try {
    await readHeaders(unlistedFiles(), signal, (_, { instance }) => {
      if (!instance) return
      feed.put(instance)
      feed.countFile()
    })
  } catch {
    // The disc or drive was taken away: what is listed stays.
    if (!signal.aborted) reportMainIssue('dicomdir_read_failed')
  }
}

function groupBySeries(records: readonly InstanceRecord[]): Map<string, InstanceRecord[]> {
  const series = new Map<string, InstanceRecord[]>()
  for (const record of records) {
    const { seriesInstanceUID: seriesUID = '' } = record
    const group = series.get(seriesUID)
    if (group) group.push(record)
    else series.set(seriesUID, [record])
  }
  return series
}

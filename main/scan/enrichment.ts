/** A DICOMDIR lists images without their frames, positions and phases. These are read from the images' own headers afterwards. */
import { setTimeout as delay } from 'node:timers/promises'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { MAX_SCAN_FILES } from '#shared/settings/limits.ts'
import { reportMainIssue } from '../core/issue-reporter.ts'
import { logDisc } from '../files/disc-log.ts'
import type { DicomdirContents } from '../headers/dicomdir.ts'
import { readHeaders } from '../headers/read-headers.ts'
import { followCopy } from './follow-copy.ts'
import { readImagesAhead } from './folder-prefetch.ts'
import { keepIncompleteFiles } from './incomplete-files.ts'
import { listFiles } from './list-files.ts'
import type { ScanFeed } from './scan-feed.ts'
import type { ScanOptions } from './scan-options.ts'

/** Leaves the disk to the first image, for which the user waits. */
const START_DELAY_MS = 300

/**
 * Reads the header of every listed file, the largest series first, then those of all other files below the folder: a
 * DICOMDIR need not name everything, and may be that of one copied disc among several. Ends when the signal fires.
 */
export async function readHeadersOfDicomdir(
  { records: listed, missingFiles }: DicomdirContents,
  folder: string,
  feed: ScanFeed,
  options: ScanOptions,
): Promise<void> {
  const { signal, maxFiles = MAX_SCAN_FILES } = options
  const profile = 'default'
  try {
    await delay(START_DELAY_MS, undefined, { signal })
    const started = performance.now()
    logDisc('enrich start', { profile, files: listed.length, bootstrap: listed.length })
    const parsedFiles = await readListed(listed, feed, signal)
    await readUnlisted(folder, { maxFiles, known: { count: listed.length, has: (filePath) => feed.get(filePath) !== undefined } }, feed, signal)
    refuseMissing(missingFiles, feed)
    await feed.flush('complete')
    keepIncompleteFiles(feed, signal)
    if (missingFiles.length > 0) void followCopy([folder], () => Array.from(feed.records(), ({ filePath }) => filePath), signal)
    // `skippedCdReads` is always 0, because the header of every file is read.
    logDisc('enrich complete', { ms: performance.now() - started, files: listed.length, skippedCdReads: 0, parsedFiles, profile })
    await readImagesAhead(feed, options)
  } catch (error) {
    if (!signal.aborted) throw error
  }
}

/** Files that the DICOMDIR names and that are not where it says. Some have been found elsewhere, by their UIDs; the others are missing. */
export function refuseMissing(missingFiles: DicomdirContents['missingFiles'], feed: ScanFeed): void {
  if (missingFiles.length === 0) return
  const found = new Set<string | undefined>()
  for (const { sopInstanceUID } of feed.records()) if (sopInstanceUID) found.add(sopInstanceUID)
  for (const { filePath, sopInstanceUID, seriesInstanceUID } of missingFiles) {
    if (!found.has(sopInstanceUID)) feed.omissions.refuse(filePath, 'missing', seriesInstanceUID)
  }
}

/** Answers how many of the files could be read. */
async function readListed(listed: readonly InstanceRecord[], feed: ScanFeed, signal: AbortSignal): Promise<number> {
  let parsedFiles = 0
  const bySeries = groupBySeries(listed)
  const unread = new Map([...bySeries].map(([seriesUID, records]) => [seriesUID, records.length]))
  const batches = [...bySeries.values()].toSorted((a, b) => b.length - a.length)
  await readHeaders<InstanceRecord>(batches, signal, (record, { instance }) => {
    // A file whose header cannot be read stays listed as damaged, and the page that opens it says what is wrong.
    if (instance) feed.putHeader(instance)
    else feed.put({ ...record, isDamaged: true })
    if (instance) parsedFiles++
    feed.countFile()
    const { seriesInstanceUID: seriesUID = '' } = record
    const left = (unread.get(seriesUID) ?? 0) - 1
    unread.set(seriesUID, left)
    if (left === 0) feed.countSeries(seriesUID, bySeries.size)
  })
  return parsedFiles
}

async function readUnlisted(folder: string, limits: Parameters<typeof listFiles>[1], feed: ScanFeed, signal: AbortSignal): Promise<void> {
  const { omissions } = feed
  if (!(await feed.look())(folder)) return
  try {
    await readHeaders(listFiles([folder], limits, omissions), signal, ({ filePath }, { instance, refusal }) => {
      if (!instance) return omissions.refuse(filePath, refusal)
      feed.putHeader(instance)
      feed.countFile()
    })
    await feed.settled()
  } catch {
    // The user has removed the disc or drive. What is listed stays.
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

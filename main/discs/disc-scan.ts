/** Opens a disc: a DICOMDIR lists its studies at once, and then each image is read once, while the user already views them. */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { MAX_SCAN_FILES } from '#shared/settings/limits.ts'
import type { ScanResult } from '#shared/studies/scan-records.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { untilAborted } from '#shared/until-aborted.ts'
import { reportMainIssue } from '../core/issue-reporter.ts'
import { logDisc } from '../files/disc-log.ts'
import { noteFileRead } from '../files/open-read-stats.ts'
import { peekCachedFileBytes } from '../files/read-cache.ts'
import type { FolderListings } from '../files/walk-files.ts'
import type { DicomdirContents } from '../headers/dicomdir.ts'
import { refuseMissing } from '../scan/enrichment.ts'
import { listFiles } from '../scan/list-files.ts'
import { FEED_INTERVAL_MS, openScanFeed, type ScanFeed } from '../scan/scan-feed.ts'
import { watchSources } from '../scan/watched-source.ts'
import { listDicomdir } from '../scan/scan-folder.ts'
import { createOmissionList, type OmissionList } from '../scan/scan-omissions.ts'
import type { ScanOptions } from '../scan/scan-options.ts'
import { createBatchLog } from './batch-log.ts'
import { readHeaderFromDrive } from './disc-drives.ts'
import { createDiscFill, type DiscFill } from './disc-fill.ts'
import type { OpenDisc } from './disc-session.ts'

const ROWS_INTERVAL_MS = 250

/** Numbers the discs read, so that the log can tell them apart. */
let fillsBegun = 0

export function scanDisc(disc: OpenDisc, options: ScanOptions): Promise<ScanResult> {
  const listings: FolderListings = new Map()
  const scan = async () =>
    (await listDicomdir(disc.mountPath, options, (contents, _folder, feed) => readListed(contents, disc, feed, options), listings)) ??
    readUnlisted(disc, options, listings)
  return untilAborted(options.signal, scan())
}

/** Tells the page at intervals how much of each series has been read, and if the disc is slow, until the work has ended. */
async function reportFill(disc: OpenDisc, fill: DiscFill, feed: ScanFeed, { signal, onPrefetch }: ScanOptions, work: () => Promise<void>): Promise<void> {
  disc.beginFill(fill)
  const sendRows = () => {
    if (signal.aborted) return
    onPrefetch?.(fill.rows())
    if (disc.isSlow) feed.noteSlow()
  }
  const timer = setInterval(sendRows, ROWS_INTERVAL_MS)
  try {
    await work()
    sendRows()
  } finally {
    clearInterval(timer)
    fill.end()
    disc.isBusy = false
  }
}

/** Series by series as the study list shows them, each in the order in which its files lie on the disc. */
function inReadingOrder(records: readonly InstanceRecord[]): InstanceRecord[] {
  const studies = buildDicomIndex(records).patients.flatMap((patient) => patient.studies)
  const orderOf = ({ directoryRecordOrder = 0 }: InstanceRecord) => directoryRecordOrder
  return studies.flatMap((study) => study.series).flatMap(({ instances }) => instances.toSorted((a, b) => orderOf(a) - orderOf(b)))
}

async function readListed({ records, missingFiles }: DicomdirContents, disc: OpenDisc, feed: ScanFeed, options: ScanOptions): Promise<void> {
  const { signal } = options
  const fill = createDiscFill(feed, (seriesUID) => feed.countSeries(seriesUID, fill.rows().length))
  const images = new Set(inReadingOrder(records).filter(fill.add))
  const documents = records.filter((record) => !images.has(record)).map(({ filePath }) => filePath)
  logDisc('ingest start', { files: images.size, folder: disc.mountPath, epoch: ++fillsBegun })
  try {
    await reportFill(disc, fill, feed, options, async () => {
      await readAll(disc, fill, signal)
      // Little is left to read, so another window may open a disc now.
      disc.isBusy = false
      // Only the headers of documents are read, for their names. Their content is read when the user opens them.
      await readFiles(documents, disc, fill, feed, signal)
      await readOthers(records.length, disc, fill, feed, options)
      refuseMissing(missingFiles, feed)
      await feed.flush('complete')
    })
    const ingested = fill.rows().reduce((sum, { loaded, failed = 0 }) => sum + loaded + failed, 0)
    logDisc('ingest complete', { files: images.size, ingested })
  } catch (error) {
    if (!signal.aborted) throw error
  }
}

/**
 * Finds files that the DICOMDIR does not name: it need not be complete, and on a scratched disc it may end early. This comes
 * last because it also reads the start of each program on the disc, which takes time.
 */
async function readOthers(listed: number, disc: OpenDisc, fill: DiscFill, feed: ScanFeed, options: ScanOptions): Promise<void> {
  const { signal, maxFiles = MAX_SCAN_FILES } = options
  if (!(await feed.look())(disc.mountPath)) return
  const known = { count: listed, has: (file: string) => feed.get(file) !== undefined }
  try {
    await readFiles(await listDisc(disc, { maxFiles, known }, feed.omissions, { signal }), disc, fill, feed, signal)
  } catch {
    // The user has taken the disc out. What is listed stays.
    signal.throwIfAborted()
    reportMainIssue('dicomdir_read_failed')
  }
}

/** Answers undefined after a failure. That has been counted already, and the page that opens the file will get the error. */
async function readUnlessHeld(file: string, disc: OpenDisc, fill: DiscFill): Promise<Uint8Array | undefined> {
  const held = peekCachedFileBytes(file)
  if (!held) return disc.readAhead(file).catch(() => undefined)
  noteFileRead({ src: 'ram', ms: 0, bytes: held.length, file, series: fill.seriesOf(file) })
  fill.noteRead(file, held)
  return held
}

async function readAll(disc: OpenDisc, fill: DiscFill, signal: AbortSignal): Promise<void> {
  const batch = createBatchLog()
  for (let file = fill.next(); file !== undefined; file = fill.next()) {
    const { pageReads } = disc
    const bytes = await readUnlessHeld(file, disc, fill)
    signal.throwIfAborted()
    if (bytes) batch.add(bytes.length, disc.pageReads !== pageReads)
  }
  batch.end()
}

/** Without a DICOMDIR each file of the disc is read to find out what it is. */
async function readUnlisted(disc: OpenDisc, options: ScanOptions, listings: FolderListings): Promise<ScanResult> {
  const omissions = createOmissionList()
  const sources = await watchSources([disc.mountPath])
  const files = await listDisc(disc, { maxFiles: options.maxFiles ?? MAX_SCAN_FILES, listings }, omissions, options)
  const feed = openScanFeed(disc.mountPath, options, sources, files.length, omissions)
  const fill = createDiscFill(feed)
  let rejectedFiles = 0
  await reportFill(disc, fill, feed, options, async () => {
    rejectedFiles = await readFiles(files, disc, fill, feed, options.signal)
    await feed.flush('complete')
  })
  return { ...feed.counts(), ...omissions.summary(feed.records()), rejectedFiles, warnings: omissions.warnings() }
}

async function listDisc(
  disc: OpenDisc,
  limits: Parameters<typeof listFiles>[1],
  omissions: OmissionList,
  { signal, onProgress }: Pick<ScanOptions, 'signal' | 'onProgress'>,
): Promise<string[]> {
  const files: string[] = []
  let toldAt = -Infinity
  for await (const batch of listFiles([disc.mountPath], limits, omissions)) {
    signal.throwIfAborted()
    for (const { filePath } of batch) files.push(filePath)
    if (performance.now() < toldAt + FEED_INTERVAL_MS) continue
    toldAt = performance.now()
    onProgress?.({ filesProcessed: files.length, dicomFilesFound: 0 })
  }
  return files
}

/** Answers how many of the files cannot be listed. */
async function readFiles(files: readonly string[], disc: OpenDisc, fill: DiscFill, feed: ScanFeed, signal: AbortSignal): Promise<number> {
  let rejectedFiles = 0
  for (const file of files) {
    // The start of a file tells whether the rest is worth reading: discs also hold programs.
    const { instance, refusal } = await readHeaderFromDrive(file)
    if (instance) feed.putHeader(instance)
    await feed.settled()
    signal.throwIfAborted()
    const listed = feed.get(file)
    if (!instance && listed) feed.put({ ...listed, isDamaged: true })
    else if (!instance) feed.omissions.refuse(file, refusal)
    if (!listed) rejectedFiles++
    if (instance && listed && !listed.isUnread && fill.add(listed)) await readUnlessHeld(file, disc, fill)
    else feed.countFile()
  }
  return rejectedFiles
}

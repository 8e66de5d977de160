/** Opens a disc: a DICOMDIR lists its studies at once, and then every image is read, once, while the user looks on. */
import type { InstanceRecord } from '#shared/instance-record.ts'
import { MAX_SCAN_FILES } from '#shared/limits.ts'
import type { ScanResult } from '#shared/scan-records.ts'
import { buildDicomIndex } from '#shared/study-index.ts'
import { parseFileHeader } from '../../workers/header-parse/parse-file.ts'
import { untilAborted } from '../core/until-aborted.ts'
import { peekCachedFileBytes } from '../files/read-cache.ts'
import { walkFiles } from '../files/walk-files.ts'
import { openScanFeed, type ScanFeed } from '../scan/scan-feed.ts'
import { listDicomdir } from '../scan/scan-folder.ts'
import type { ScanOptions } from '../scan/scan-options.ts'
import { createDiscFill, type DiscFill } from './disc-fill.ts'
import type { OpenDisc } from './disc-session.ts'

const ROWS_INTERVAL_MS = 250

export function scanDisc(disc: OpenDisc, options: ScanOptions): Promise<ScanResult> {
  const scan = async () =>
    (await listDicomdir(disc.mountPath, options, (records, _folder, feed) => readListed(disc, records, feed, options))) ??
    readUnlisted(disc, options)
  return untilAborted(options.signal, scan())
}

/** The page hears how far each series is for as long as the work goes on. */
async function reportFill(disc: OpenDisc, fill: DiscFill, { signal, onPrefetch }: ScanOptions, work: () => Promise<void>): Promise<void> {
  disc.beginFill(fill)
  const sendRows = () => void (signal.aborted || onPrefetch?.(fill.rows()))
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
  const placeOf = ({ directoryRecordOrder = 0 }: InstanceRecord) => directoryRecordOrder
  return studies.flatMap((study) => study.series).flatMap(({ instances }) => instances.toSorted((a, b) => placeOf(a) - placeOf(b)))
}

async function readListed(disc: OpenDisc, records: readonly InstanceRecord[], feed: ScanFeed, options: ScanOptions): Promise<void> {
  const { signal } = options
  const fill = createDiscFill(feed, (seriesUID) => feed.countSeries(seriesUID, fill.rows().length))
  const images = inReadingOrder(records).filter(fill.add)
  // Documents are read when they are opened.
  for (let other = images.length; other < records.length; other++) feed.countFile()
  try {
    await reportFill(disc, fill, options, async () => {
      for (let file = fill.next(); file !== undefined; file = fill.next()) {
        const held = peekCachedFileBytes(file)
        if (held) fill.noteRead(file, held)
        // The fill has noted the failure, and the page that opens the file will hear of it.
        else await disc.readAhead(file).catch(() => undefined)
        signal.throwIfAborted()
      }
      await feed.flush('complete')
    })
  } catch (error) {
    if (!signal.aborted) throw error
  }
}

/** Without a DICOMDIR the disc has to be gone through file by file. */
async function readUnlisted(disc: OpenDisc, options: ScanOptions): Promise<ScanResult> {
  const { signal, maxFiles = MAX_SCAN_FILES } = options
  const warnings: string[] = []
  const files: string[] = []
  let unreadableFolders = 0
  let fileLimit: number | undefined
  for await (const batch of walkFiles(disc.mountPath, () => unreadableFolders++)) {
    signal.throwIfAborted()
    files.push(...batch)
    if (files.length <= maxFiles) continue
    files.length = maxFiles
    fileLimit = maxFiles
    warnings.push(`Scan stopped after ${maxFiles} files to avoid runaway folders.`)
    break
  }
  if (unreadableFolders > 0) warnings.push(`${unreadableFolders} folder(s) could not be read and were skipped.`)

  const feed = openScanFeed(disc.mountPath, options, files.length)
  const fill = createDiscFill(feed)
  let rejectedFiles = 0
  await reportFill(disc, fill, options, async () => {
    for (const file of files) {
      // The start of a file tells whether the rest is worth reading: discs also hold programs.
      const { instance } = await parseFileHeader(file)
      signal.throwIfAborted()
      if (instance) feed.put(instance)
      else rejectedFiles++
      if (instance && fill.add(instance)) await disc.readAhead(file).catch(() => undefined)
      else feed.countFile()
    }
    await feed.flush('complete')
  })
  return { ...feed.counts(), rejectedFiles, fileLimit, warnings }
}

/** Reads the images of a scanned folder into memory, for as long as there is room. */
import { isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { isSameObject } from '#shared/images/listed-object.ts'
import type { CdFillRow } from '#shared/studies/scan-records.ts'
import { startStretch } from '../core/host-stretch.ts'
import { objectInFile } from '../files/object-in-file.ts'
import { isFileReadCacheNearlyFull } from '../files/read-cache.ts'
import { tellReplaced } from '../files/source-changes.ts'
import { readAhead } from '../files/whole-file-read.ts'
import type { ScanFeed } from './scan-feed.ts'
import type { ScanOptions } from './scan-options.ts'

const READERS = 2
const ROWS_INTERVAL_MS = 250

type Series = { readonly images: InstanceRecord[]; loaded: number; failed: number }

/** Reads ahead what the scan has found, and tells the window which series have lost images to a program that has rewritten their files since. */
export async function readImagesAhead(feed: ScanFeed, { signal, onPrefetch }: ScanOptions): Promise<void> {
  const cut = await prefetchImages(feed.records(), signal, onPrefetch)
  if (cut.size === 0 || signal.aborted) return
  tellReplaced()
  for (const seriesUID of cut) feed.omissions.cut(seriesUID)
  // Nobody waits for this, so an error would end the program. There is one when the user opens something else at this moment.
  await feed.flush('complete').catch((error: unknown) => {
    if (!signal.aborted) throw error
  })
}

/**
 * Ends when the signal fires. `onRows` hears how much of each series is in memory. Answers the series that lack images by now: those
 * of files that hold something else than is listed, and those that it belongs to.
 */
export async function prefetchImages(
  records: Iterable<InstanceRecord>,
  signal: AbortSignal,
  onRows: (rows: readonly CdFillRow[]) => void = () => {},
): Promise<ReadonlySet<string>> {
  const cut = new Set<string>()
  const seriesByUid = await groupImages(records)
  if (seriesByUid.size === 0) return cut
  const sendRows = () => {
    if (signal.aborted) return
    onRows(
      [...seriesByUid].map(([seriesUID, { images, loaded, failed }]) => ({
        seriesUID, loaded, total: images.length, ...(failed > 0 && { failed }),
      })),
    )
  }

  const waiting = imagesOf(seriesByUid.values())
  const reader = async () => {
    for (const { series, image } of waiting) {
      if (signal.aborted || isFileReadCacheNearlyFull()) return
      // The page that opens the file will get the error.
      const bytes = await readAhead(image.filePath, signal).catch(() => undefined)
      if (signal.aborted) return
      const held = bytes && objectInFile(bytes)
      // Where only a DICOMDIR was wrong, the file's header will put the list right.
      const isOther = held !== undefined && !image.isUnread && !isSameObject(image, held)
      if (held && !isOther) series.loaded++
      else series.failed++
      if (isOther) for (const { seriesInstanceUID } of [image, held]) if (seriesInstanceUID) cut.add(seriesInstanceUID)
    }
  }

  sendRows()
  const timer = setInterval(sendRows, ROWS_INTERVAL_MS)
  await Promise.all(Array.from({ length: READERS }, reader))
  clearInterval(timer)
  // Images that do not fit into memory are read when the user opens them. They count as loaded, so that the progress ends.
  for (const series of seriesByUid.values()) series.loaded = series.images.length - series.failed
  sendRows()
  return cut
}

async function groupImages(records: Iterable<InstanceRecord>): Promise<Map<string, Series>> {
  const groups = new Map<string, Series>()
  const stretch = startStretch()
  for (const record of records) {
    if (stretch.isOver()) await stretch.next()
    const { seriesInstanceUID } = record
    if (!seriesInstanceUID || !isDisplayableInstance(record)) continue
    const series = groups.get(seriesInstanceUID)
    if (series) series.images.push(record)
    else groups.set(seriesInstanceUID, { images: [record], loaded: 0, failed: 0 })
  }
  return groups
}

function* imagesOf(groups: Iterable<Series>): Generator<{ series: Series; image: InstanceRecord }> {
  for (const series of groups) for (const image of series.images) yield { series, image }
}

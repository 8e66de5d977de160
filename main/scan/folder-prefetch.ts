/** Reads the images of a scanned folder into memory, for as long as there is room. */
import { isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { CdFillRow } from '#shared/studies/scan-records.ts'
import { startStretch } from '../core/host-stretch.ts'
import { isFileReadCacheNearlyFull } from '../files/read-cache.ts'
import { readAhead } from '../files/whole-file-read.ts'

const READERS = 2
const ROWS_INTERVAL_MS = 250

type Series = { readonly files: string[]; loaded: number; failed: number }

/** Ends when the signal fires. `onRows` hears how much of each series is in memory. */
export async function prefetchImages(
  records: Iterable<InstanceRecord>,
  signal: AbortSignal,
  onRows: (rows: readonly CdFillRow[]) => void = () => {},
): Promise<void> {
  const seriesByUid = await groupImages(records)
  if (seriesByUid.size === 0) return
  const sendRows = () => {
    if (signal.aborted) return
    onRows(
      [...seriesByUid].map(([seriesUID, { files, loaded, failed }]) => ({
        seriesUID, loaded, total: files.length, ...(failed > 0 && { failed }),
      })),
    )
  }

  const waiting = filesOf(seriesByUid.values())
  const reader = async () => {
    for (const { series, filePath } of waiting) {
      if (signal.aborted || isFileReadCacheNearlyFull()) return
      // The page that opens the file will get the error.
      await readAhead(filePath, signal).then(() => series.loaded++, () => series.failed++)
    }
  }

  sendRows()
  const timer = setInterval(sendRows, ROWS_INTERVAL_MS)
  await Promise.all(Array.from({ length: READERS }, reader))
  clearInterval(timer)
  // Images that do not fit into memory are read when the user opens them. They count as loaded, so that the progress ends.
  for (const series of seriesByUid.values()) series.loaded = series.files.length - series.failed
  sendRows()
}

async function groupImages(records: Iterable<InstanceRecord>): Promise<Map<string, Series>> {
  const groups = new Map<string, Series>()
  const stretch = startStretch()
  for (const record of records) {
    if (stretch.isOver()) await stretch.next()
    const { filePath, seriesInstanceUID } = record
    if (!seriesInstanceUID || !isDisplayableInstance(record)) continue
    const series = groups.get(seriesInstanceUID)
    if (series) series.files.push(filePath)
    else groups.set(seriesInstanceUID, { files: [filePath], loaded: 0, failed: 0 })
  }
  return groups
}

function* filesOf(groups: Iterable<Series>): Generator<{ series: Series; filePath: string }> {
  for (const series of groups) for (const filePath of series.files) yield { series, filePath }
}

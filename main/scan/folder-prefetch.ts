/** Once every header is known, the images themselves are read into memory, for as long as there is room. */
import { isDisplayableInstance } from '#shared/instance-predicates.ts'
import type { InstanceRecord } from '#shared/instance-record.ts'
import type { CdFillRow } from '#shared/scan-records.ts'
import { groupBySeries } from './group-by-series.ts'
import { isFileReadCacheNearlyFull } from './read-cache.ts'
import { readAhead } from './whole-file-read.ts'

const READERS = 2
const ROWS_INTERVAL_MS = 250

/** Ends when the signal fires. `onRows` hears how much of each series is in memory. */
export async function prefetchImages(
  records: Iterable<InstanceRecord>,
  signal: AbortSignal,
  onRows: (rows: readonly CdFillRow[]) => void = () => {},
): Promise<void> {
  const images = groupBySeries([...records].filter(isDisplayableInstance))
  if (images.size === 0) return
  const rows = new Map([...images].map(([seriesUID, { length }]) => [seriesUID, { seriesUID, loaded: 0, total: length }]))
  const sendRows = () => signal.aborted || onRows([...rows.values()])

  const waiting = [...images.values()].flat().values()
  const reader = async () => {
    for (const { filePath, seriesInstanceUID = '' } of waiting) {
      if (signal.aborted || isFileReadCacheNearlyFull()) return
      // The page that asks for the file will hear what is wrong with it.
      await readAhead(filePath, signal).catch(() => undefined)
      const row = rows.get(seriesInstanceUID)
      if (row) row.loaded++
    }
  }

  sendRows()
  const timer = setInterval(sendRows, ROWS_INTERVAL_MS)
  await Promise.all(Array.from({ length: READERS }, reader))
  clearInterval(timer)
  // What no longer fits is read when it is looked at; nothing more is to be waited for.
  for (const row of rows.values()) row.loaded = row.total
  sendRows()
}

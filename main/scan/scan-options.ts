import type { CdFillRow, ScanPartial, ScanProgress } from '#shared/studies/scan-records.ts'

export type ScanOptions = {
  /** Ends the scan and all that it does afterwards. */
  readonly signal: AbortSignal
  readonly maxFiles?: number
  readonly onProgress?: (progress: ScanProgress) => void
  readonly onPartial?: (partial: ScanPartial) => void
  /** Hears how much of each series is in memory, once all headers are known. */
  readonly onPrefetch?: (rows: readonly CdFillRow[]) => void
}

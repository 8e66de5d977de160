import type { ScanProgress } from '#shared/studies/scan-records.ts'

/**
 * How full the progress bar is, from 0 to 1. Where the number of files is not known, the bar grows ever more slowly and
 * never becomes full.
 */
export function scannedShare({ filesProcessed, totalFilesExpected }: ScanProgress): number {
  if (totalFilesExpected) return Math.min(0.99, Math.max(0.02, filesProcessed / totalFilesExpected))
  return Math.min(0.95, 0.08 + 0.28 * Math.log10(filesProcessed + 1))
}

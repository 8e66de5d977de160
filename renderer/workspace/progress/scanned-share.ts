import type { ScanProgress } from '#shared/studies/scan-records.ts'

/** From 0 to 1. Where nobody knows how many files there are, the bar grows ever more slowly and never arrives. */
export function scannedShare({ filesProcessed, totalFilesExpected }: ScanProgress): number {
  if (totalFilesExpected) return Math.min(0.99, Math.max(0.02, filesProcessed / totalFilesExpected))
  return Math.min(0.95, 0.08 + 0.28 * Math.log10(filesProcessed + 1))
}

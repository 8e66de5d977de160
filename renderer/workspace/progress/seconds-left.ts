import type { ScanProgress } from '#shared/studies/scan-records.ts'

const TOO_EARLY_SECONDS = 2

/** How long the rest of the files will take at the speed so far. Undefined where nothing can be said. */
export function secondsLeft({ filesProcessed, totalFilesExpected }: ScanProgress, elapsedSeconds: number): number | undefined {
  if (!totalFilesExpected || filesProcessed <= 0 || elapsedSeconds < TOO_EARLY_SECONDS) return undefined
  return Math.max(0, Math.round(((totalFilesExpected - filesProcessed) * elapsedSeconds) / filesProcessed))
}

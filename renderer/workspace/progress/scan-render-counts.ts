/** Shows in a running program that the many progress events of a scan leave the study list and the images alone. */
import { useEffect } from 'react'

const scanRenderCounts = {
  data: 0,
  progress: 0,
  reset(): void {
    this.data = 0
    this.progress = 0
  },
}

declare global {
  // oxlint-disable-next-line no-var
  var __orvelleScanRenders: typeof scanRenderCounts
}

globalThis.__orvelleScanRenders = scanRenderCounts

/** Counts each time that the calling component shows something new. */
export function useRenderCount(kind: 'data' | 'progress'): void {
  useEffect(() => void scanRenderCounts[kind]++)
}

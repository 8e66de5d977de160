/**
 * Counts how often components render during a scan. Its many progress events must not make the study list and the
 * images render.
 */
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

/** Counts each time that the calling component has rendered. */
export function useRenderCount(kind: 'data' | 'progress'): void {
  useEffect(() => void scanRenderCounts[kind]++)
}

import type { ExportSettings } from '#shared/windows/export-settings.ts'
import type { CapturedSlice, CaptureParams } from './capture-params.ts'

/** What others may ask of a mounted stack viewport. Hold it only while the cell is mounted. */
export type StackViewportHandle = {
  isReady(): boolean
  buildCaptureParams(settings: ExportSettings, slice: CapturedSlice): CaptureParams
  /** Loads anew where images are missing. */
  tryAgain(): void
  /** Answers the number of images on the stack afterwards. */
  resyncStack(): Promise<number>
  scrollToSliceIndex0(index: number): Promise<boolean>
  /** Leaves a rebuilt plane for it. */
  showAcquiredSlice(index: number): void
}

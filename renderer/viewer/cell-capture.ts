/** Exports draw the pictures of cells. They know the viewer, not the other way round, so they come forward here. */
import { DEFAULT_EXPORT_SETTINGS, type ExportSettings } from '#shared/export-settings.ts'
import { currentTheme } from '../ui/index.ts'
import { buildCaptureParams, type CapturedSlice, type CaptureParams } from './capture-params.ts'
import type { StackCell } from './cell/stack-cell.ts'
import type { PatientTexts } from './state/stack-viewport-props.ts'

export type FrameCapture = {
  /** Nothing when the picture cannot be made. */
  captureViewportFrame(params: CaptureParams): Promise<Blob | undefined>
  copyViewportImageToClipboard(buildParams: () => CaptureParams): Promise<{ readonly ok: boolean }>
}

let provided: FrameCapture | undefined

export function provideFrameCapture(capture: FrameCapture): void {
  provided = capture
}

export type CellCapture = {
  buildCaptureParams(settings: ExportSettings, slice: CapturedSlice): CaptureParams
  captureFrame(params: CaptureParams): Promise<Blob | undefined>
  /** The image on screen, with its measurements and without its patient. */
  copyImageWithOverlays(): Promise<{ readonly ok: boolean }>
}

export function captureOf(
  { viewportId, image, loader }: StackCell,
  viewportRoot: HTMLElement | null,
  patient: PatientTexts,
): CellCapture {
  const buildParams: CellCapture['buildCaptureParams'] = (settings, slice) =>
    buildCaptureParams({ viewportRoot, viewportId, theme: currentTheme(), patient, image: image.getState() }, settings, slice)
  return {
    buildCaptureParams: buildParams,
    captureFrame: async (params) => provided?.captureViewportFrame(params),
    async copyImageWithOverlays() {
      if (!provided || loader.state.getState().phase !== 'ready') return { ok: false }
      const settings = { ...DEFAULT_EXPORT_SETTINGS, anonymize: true }
      const { sliceIndex, sliceTotal } = image.getState()
      return provided.copyViewportImageToClipboard(() => buildParams(settings, { sliceIndex, sliceTotal }))
    },
  }
}

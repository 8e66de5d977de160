/** Exports draw the pictures of cells. They know the viewer, not the other way round, so they come forward here. */
import { DEFAULT_EXPORT_SETTINGS, type ExportSettings } from '#shared/windows/export-settings.ts'
import { buildCaptureParams, type CapturedSlice, type CaptureParams } from './capture-params.ts'
import type { StackCell } from './cell/stack-cell.ts'
import type { PatientTexts } from './state/stack-viewport-props.ts'

type FrameCapture = {
  /** As on screen and anonymous, whatever else is asked for. */
  copyPicture(params: CaptureParams): Promise<{ readonly ok: boolean }>
}

let provided: FrameCapture | undefined

export function provideFrameCapture(capture: FrameCapture): void {
  provided = capture
}

export type CellCapture = {
  buildCaptureParams(settings: ExportSettings, slice: CapturedSlice): CaptureParams
  /** The image on screen, with its measurements and without its patient. */
  copyImageWithOverlays(): Promise<{ readonly ok: boolean }>
}

export function captureOf({ viewportId, image, loader }: StackCell, patient: PatientTexts): CellCapture {
  const buildParams: CellCapture['buildCaptureParams'] = (settings, slice) =>
    buildCaptureParams({ viewportId, patient, image: image.getState() }, settings, slice)
  return {
    buildCaptureParams: buildParams,
    async copyImageWithOverlays() {
      if (!provided || loader.state.getState().phase !== 'ready') return { ok: false }
      const { sliceIndex, sliceTotal } = image.getState()
      return provided.copyPicture(buildParams(DEFAULT_EXPORT_SETTINGS, { sliceIndex, sliceTotal }))
    },
  }
}

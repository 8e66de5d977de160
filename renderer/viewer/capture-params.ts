/** What a picture of a cell is made from, for exports and the clipboard. */
import { resolveEffectiveExportSettings, type ExportSettings } from '#shared/windows/export-settings.ts'
import type { LiveImage } from './state/slot-runtime.ts'
import type { OverlayContext } from './texts/overlay-lines.ts'
import type { PatientTexts } from './state/stack-viewport-props.ts'

export type CaptureParams = Pick<
  ExportSettings,
  | 'imageFormat' | 'jpegQuality' | 'anonymize'
  | 'includeMeasurements' | 'includeLabels' | 'includeViewerOverlays' | 'includeScaleOverlay'
> & {
  readonly viewportId: string
  readonly resolution: ExportSettings['resolution'] | NonNullable<ExportSettings['videoResolution']>
  /** The facts that the corner texts tell. */
  readonly overlayContext: OverlayContext
}

/** What the caller knows better than the cell wins over what the cell shows. */
export type CapturedSlice = Partial<OverlayContext> & Pick<OverlayContext, 'sliceIndex' | 'sliceTotal'>

export type CapturedCell = {
  readonly viewportId: string
  readonly patient: PatientTexts
  readonly image: Pick<LiveImage, 'sliceInfo' | 'voi'>
}

export function buildCaptureParams(cell: CapturedCell, asked: ExportSettings, slice: CapturedSlice): CaptureParams {
  const { viewportId, patient, image } = cell
  const settings = resolveEffectiveExportSettings(asked)
  return {
    viewportId,
    imageFormat: settings.imageFormat,
    jpegQuality: settings.jpegQuality,
    resolution: settings.kind === 'seriesVideo' ? (settings.videoResolution ?? '1080p') : settings.resolution,
    anonymize: settings.anonymize,
    includeMeasurements: settings.includeMeasurements,
    includeLabels: settings.includeLabels,
    includeViewerOverlays: settings.includeViewerOverlays,
    includeScaleOverlay: settings.includeScaleOverlay,
    overlayContext: { ...patient, ...image.sliceInfo, ...image.voi, ...slice },
  }
}

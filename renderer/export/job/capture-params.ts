/** Describes a picture that is to be taken of a cell, for an export or for the clipboard. */
import { resolveEffectiveExportSettings, type ExportSettings } from '#shared/windows/export-settings.ts'
import type { Plane } from '../../imaging/index.ts'
import type { LiveImage, OverlayContext, PatientTexts } from '../../viewer/index.ts'

export type CaptureParams = Pick<
  ExportSettings,
  | 'imageFormat' | 'jpegQuality' | 'anonymize'
  | 'includeMeasurements' | 'includeLabels' | 'includeViewerOverlays' | 'includeScaleOverlay'
> & {
  readonly viewportId: string
  readonly resolution: ExportSettings['resolution'] | NonNullable<ExportSettings['videoResolution']>
  /** The values that the texts in the corners are made of. */
  readonly overlayContext: OverlayContext
}

export type CapturedCell = {
  readonly viewportId: string
  readonly patient: PatientTexts
  readonly image: LiveImage
  /** Set while a plane is on screen that was rebuilt from the series. */
  readonly plane?: Plane
}

export function buildCaptureParams({ viewportId, patient, image, plane }: CapturedCell, asked: ExportSettings): CaptureParams {
  const settings = resolveEffectiveExportSettings(asked)
  const { sliceIndex, sliceTotal, sliceInfo, voi } = image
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
    overlayContext: { ...patient, ...sliceInfo, ...voi, sliceIndex, sliceTotal, ...(plane && { plane }) },
  }
}

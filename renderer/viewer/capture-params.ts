/** What a picture of a cell is made from, for exports and the clipboard. */
import { resolveEffectiveExportSettings, type ExportSettings } from '#shared/export-settings.ts'
import type { Theme } from '../ui/index.ts'
import type { LiveImage } from './state/slot-runtime.ts'
import type { OverlayContext } from './texts/overlay-lines.ts'
import type { PatientTexts } from './state/stack-viewport-props.ts'

export type CaptureParams = Pick<
  ExportSettings,
  | 'imageFormat' | 'jpegQuality' | 'anonymize'
  | 'includeMeasurements' | 'includeLabels' | 'includeViewerOverlays' | 'includeScaleOverlay'
> & {
  /** The canvas host. Drawing layers lie in it or beside it. */
  readonly viewportRoot: HTMLElement
  readonly viewportId: string
  readonly resolution: ExportSettings['resolution'] | NonNullable<ExportSettings['videoResolution']>
  readonly theme: Theme
  /** The facts that the corner texts tell. */
  readonly overlayContext: OverlayContext
}

/** What the caller knows better than the cell wins over what the cell shows. */
export type CapturedSlice = Partial<OverlayContext> & Pick<OverlayContext, 'sliceIndex' | 'sliceTotal'>

export type CapturedCell = {
  readonly viewportRoot: HTMLElement | null
  readonly viewportId: string
  readonly theme: Theme
  readonly patient: PatientTexts
  readonly image: Pick<LiveImage, 'sliceInfo' | 'voi'>
}

export function buildCaptureParams(cell: CapturedCell, asked: ExportSettings, slice: CapturedSlice): CaptureParams {
  const { viewportRoot, viewportId, theme, patient, image } = cell
  if (!viewportRoot) throw new Error('Viewport not mounted')
  const settings = resolveEffectiveExportSettings(asked)
  return {
    viewportRoot,
    viewportId,
    theme,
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

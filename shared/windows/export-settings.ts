/** What the user can choose for an export. */
export type ExportSettings = {
  readonly kind: 'current' | 'layoutSnapshot' | 'seriesZip' | 'seriesVideo'
  readonly imageFormat: 'png' | 'jpeg'
  readonly videoFormat: 'webm' | 'mp4'
  readonly videoResolution?: '1080p' | '4k'
  /** The quality of an image, from 0.5 to 1. Only some formats have a choice of quality. */
  readonly jpegQuality: number
  /** The size on screen, the size of the image in its own pixels, or a share of its longest edge. */
  readonly resolution: 'viewport' | 'native' | 'scale50' | 'scale100' | 'scale200'
  /** The frames in each second of a video. Absent if the user wants those that the images ask for, which may still be loading. */
  readonly fps?: number
  readonly anonymize: boolean
  readonly includeMeasurements: boolean
  readonly includeLabels: boolean
  readonly includeViewerOverlays: boolean
  readonly includeScaleOverlay: boolean
}

/** The rate of a video whose images ask for none. */
export const USUAL_FPS = 10

export const DEFAULT_EXPORT_SETTINGS: ExportSettings = {
  kind: 'current',
  imageFormat: 'png',
  videoFormat: 'webm',
  videoResolution: '1080p',
  jpegQuality: 0.92,
  resolution: 'viewport',
  anonymize: false,
  includeMeasurements: true,
  includeLabels: true,
  includeViewerOverlays: true,
  includeScaleOverlay: true,
}

/** Labels are free text that may name the patient, so an anonymous export leaves them out. */
export function resolveEffectiveExportSettings(settings: ExportSettings): ExportSettings {
  return settings.anonymize ? { ...settings, includeLabels: false } : settings
}

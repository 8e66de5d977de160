/**
 * Where features say what was used and what broke. Whoever collects statistics listens here; while nobody does,
 * nothing is kept. Closed values only: never a name, a path or an identifier.
 */
import type { ObjectError } from '#shared/object-records.ts'

export type ErrorArea = 'viewer' | 'mpr' | 'volume3d' | 'curved_mpr' | 'open'

type UsageReport =
  | { readonly type: 'featureUsed'; readonly feature: UsedFeature }
  | { readonly type: 'featureUsed'; readonly feature: 'tilt_correction' | 'gantry_tilt_notice'; readonly angleBucket: TiltAngleBucket }
  | { readonly type: 'featureResult'; readonly feature: 'tilt'; readonly result: 'ok' }
  | { readonly type: 'featureResult'; readonly feature: 'cine'; readonly result: 'ok'; readonly fps: number }
  | { readonly type: 'featureResult'; readonly feature: 'pixel_inspector' | 'histogram'; readonly result: 'ok' }
  | { readonly type: 'featureResult'; readonly feature: 'roi'; readonly result: 'ok'; readonly roiType: RoiType }
  | { readonly type: 'featureResult'; readonly feature: ObjectFeature; readonly result: 'ok'; readonly ecgLayout?: 'standard12' | 'stack' }
  | { readonly type: 'featureResult'; readonly feature: ObjectFeature; readonly result: 'failed'; readonly error: ObjectError | 'parseError' }
  | { readonly type: 'featureResult'; readonly feature: 'video'; readonly result: 'unsupported_codec' }
  | { readonly type: 'themeChanged' | 'languageChanged' | 'shortcutHelpOpened' }
  | { readonly type: 'thumbnailMade'; readonly durationMs: number }
  | {
      readonly type: 'appError'
      readonly area: ErrorArea
      readonly code: 'uncaught' | 'unhandled_rejection' | 'error_boundary' | 'other'
      /** The error itself, for its class; its text goes through the sanitiser before it leaves the page. */
      readonly error: unknown
      readonly modality?: string
    }

export type UsedFeature =
  | 'cine' | 'pixel_inspector' | 'mr_window_auto' | 'mr_window_reset' | 'mr_window_drift' | 'region_wl' | 'probe'
  | 'bidirectional' | 'roi_histogram' | ObjectFeature
/** Documents, ECGs, reports and videos. */
export type ObjectFeature = 'pdf_report' | 'ecg' | 'sr_report' | 'video'
/** In degrees. */
export type TiltAngleBucket = '1-5' | '5-15' | '15+'
export type RoiType = 'rectangle' | 'ellipse' | 'freehand'

const listeners = new Set<(report: UsageReport) => void>()

export function reportUsage(report: UsageReport): void {
  for (const listener of listeners) listener(report)
}

export function onUsageReport(listener: (report: UsageReport) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

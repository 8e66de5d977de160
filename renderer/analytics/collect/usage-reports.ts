/**
 * Where features say what was used and what broke. Whoever collects statistics listens here; while nobody does,
 * nothing is kept. A report may hold texts out of files: what may leave the machine of it, the table of events decides.
 */
import type { DiagnosticReasonCode } from '#shared/errors/diagnostic-reasons.ts'
import type { ExportSettings } from '#shared/windows/export-settings.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { SourceType } from '#shared/studies/library-records.ts'
import type { ObjectError } from '#shared/dicom/object-records.ts'
import type { CdOpenCode } from '#shared/studies/scan-records.ts'
import type { AdvancedWindowKind, MainAnalyticsEvent } from '#shared/windows/window-records.ts'
import type { EventProperties, FEATURE_NAMES } from '../events/event-table.ts'

export type ErrorArea = 'viewer' | 'mpr' | 'volume3d' | 'curved_mpr' | 'open' | 'volume_measure'

export type UsedFeature = (typeof FEATURE_NAMES)[number]
/** Documents, ECGs, reports and videos. */
export type ObjectFeature = 'pdf_report' | 'ecg' | 'sr_report' | 'video'
/** In degrees. */
export type TiltAngleBucket = '1-5' | '5-15' | '15+'
export type RoiType = NonNullable<EventProperties<'feature_result'>['roi_type']>
export type RatedFeature = EventProperties<'feature_rating_submitted'>['feature']

export type UsageReport = FeatureReport | OpenReport | SessionReport | RatingReport | VolumeReport | ErrorReport

type FeatureReport =
  | {
      readonly type: 'featureUsed'
      readonly feature: UsedFeature
      readonly angleBucket?: TiltAngleBucket
      readonly enabled?: boolean
      readonly exportKind?: ExportSettings['kind']
    }
  | { readonly type: 'featureResult'; readonly feature: 'cine'; readonly result: 'ok'; readonly fps: number }
  | { readonly type: 'featureResult'; readonly feature: 'roi'; readonly result: 'ok'; readonly roiType: RoiType }
  | { readonly type: 'featureResult'; readonly feature: ObjectFeature; readonly result: 'ok'; readonly ecgLayout?: 'standard12' | 'stack' }
  | { readonly type: 'featureResult'; readonly feature: ObjectFeature; readonly result: 'failed'; readonly error: ObjectError | 'parseError' }
  | { readonly type: 'featureResult'; readonly feature: 'video'; readonly result: 'unsupported_codec' }
  | {
      readonly type: 'featureResult'
      readonly feature: 'pixel_inspector' | 'histogram' | 'gsps' | 'phases' | 'key_images' | 'mip' | 'tilt'
      readonly result: 'ok'
    }
  | { readonly type: 'thumbnailMade'; readonly durationMs: number }
  | {
      readonly type: 'exportResult'
      readonly kind: ExportSettings['kind']
      readonly format: ExportSettings['imageFormat' | 'videoFormat']
      readonly result: 'ok' | 'cancel' | 'error'
      /** The name of the message that the user has read. */
      readonly errorCode?: string
      readonly durationMs: number
      readonly sliceCount?: number
    }

type OpenedInstance = Pick<InstanceRecord, 'modality' | 'transferSyntaxUID' | 'numberOfFrames'>

/** What a scan has found. */
export type OpenedContents = {
  readonly images: readonly OpenedInstance[]
  readonly seriesCount: number
}

/** What there is besides plain images. */
export type ContentMix = {
  readonly hasReport: boolean
  readonly hasVideo: boolean
  readonly hasEcg: boolean
  readonly hasSr: boolean
  readonly hasPr: boolean
  readonly hasKo: boolean
  readonly hasPhases: boolean
}

type OpenReport =
  /** The user has asked for something to be opened, and this was the way. */
  | { readonly type: 'openAsked'; readonly launch: 'menu' | 'library' | 'drop' | 'shell' }
  | { readonly type: 'openStarted'; readonly source: SourceType; readonly isReopened: boolean }
  | { readonly type: 'openRead'; readonly driveKind?: string; readonly isWarm?: boolean; readonly bytes?: number; readonly ms?: number }
  | ({ readonly type: 'openSucceeded'; readonly durationMs: number; readonly mix: ContentMix } & OpenedContents)
  | {
      readonly type: 'openFailed'
      readonly reason: EventProperties<'dicom_open_fail'>['reason']
      /** What there is all the same. */
      readonly instances?: readonly OpenedInstance[]
      readonly files?: { readonly total: number; readonly dicom: number; readonly rejected: number }
      readonly disc?: CdOpenCode
      /** Of a single file, for its kind. */
      readonly path?: string
    }
  | ({
      readonly type: 'openMilestone'
      readonly milestone: 'first_image' | 'series_switch' | 'open_series_loaded' | 'enrich_complete' | 'fill_complete'
      readonly durationMs: number
      readonly interleave?: number
      readonly leftover?: number
    } & OpenedContents)
  | ({
      readonly type: 'openSlow'
      readonly waitedMs: number
      readonly phase: EventProperties<'dicom_load_slow'>['phase']
      readonly loadId: number
      readonly stallStage?: 'read' | 'decode' | 'render' | 'unknown'
    } & OpenedContents)
  | { readonly type: 'openIssues'; readonly reasonCounts: Readonly<Partial<Record<DiagnosticReasonCode, number>>>; readonly modality?: string }

/** For the summary at the end. */
type SessionReport =
  | { readonly type: 'themeChanged' | 'languageChanged' | 'helpOpened' | 'reportIssueOpened' | 'shortcutHelpOpened' }
  | { readonly type: 'layoutUsed'; readonly layout: EventProperties<'session_end'>['layout_most_used'] }
  | { readonly type: 'sidebarPinned'; readonly isPinned: boolean }

type RatingReport =
  | { readonly type: 'appRated'; readonly stars: number; readonly comment: string }
  | { readonly type: 'appRatingDismissed'; readonly reason: 'never' | 'later' }
  | {
      readonly type: 'featureRated'
      readonly feature: RatedFeature
      readonly stars?: number
      readonly comment: string
      readonly source: 'auto' | 'manual'
      readonly modality?: 'CT' | 'MR'
    }
  | { readonly type: 'featureRatingDismissed'; readonly feature: RatedFeature; readonly reason: 'never' | 'later' }

/** What draws, and how it was decided whether it may draw as it likes. */
export type GpuFacts = {
  readonly gpuClass?: EventProperties<'volume_open_result'>['gpu_class']
  readonly gpuPrompt?: EventProperties<'volume_open_result'>['gpu_prompt']
}

type VolumeReport =
  | ({
      readonly type: 'volumeOpened'
      readonly kind: Exclude<AdvancedWindowKind, 'segmentation'>
      readonly result: 'ok' | 'fail'
      /** Why the series is refused or did not load. */
      readonly reason?: string
      readonly durationMs?: number
    } & GpuFacts)
  | { readonly type: 'volumeStrain'; readonly level: 'warn' | 'fail' }
  | VolumeMeasureStep

type Measure = EventProperties<'volume_measure'>
export type VolumeMeasureStep = {
  readonly type: 'volumeMeasured'
  readonly step: Measure['step']
  readonly method?: Measure['method']
  readonly modality?: string | null
  readonly spacingGrade?: Measure['spacing_grade']
  readonly reason?: Measure['reason']
  readonly slices?: number
  readonly tool?: Measure['tool']
  readonly exportKind?: Measure['export_kind']
  readonly lesions?: number
  readonly durationMs?: number
  readonly outcome?: Measure['outcome']
  readonly rangeDirection?: Measure['range_direction']
  readonly plane?: Measure['plane']
  readonly saved?: boolean
}

type ErrorReport =
  | {
      readonly type: 'appError'
      readonly area: ErrorArea
      readonly code: 'uncaught' | 'unhandled_rejection' | 'error_boundary' | 'webgl_context_lost' | 'other'
      /** The error itself, for its class; its text goes through the sanitiser before it leaves the page. */
      readonly error?: unknown
      readonly modality?: string
    }
  /** The host has no way out of its own. */
  | { readonly type: 'hostEvent'; readonly event: MainAnalyticsEvent }

const listeners = new Set<(report: UsageReport) => void>()

export function reportUsage(report: UsageReport): void {
  for (const listener of listeners) listener(report)
}

export function onUsageReport(listener: (report: UsageReport) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

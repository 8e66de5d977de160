/**
 * Features report here what was used and what failed. The collector of statistics listens; while nobody does, nothing
 * is kept. A report may hold texts from files. The table of events decides what may leave the machine.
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
/** The kinds of objects that are no images. */
export type ObjectFeature = 'pdf_report' | 'ecg' | 'sr_report' | 'video'
/** The angle of the gantry in degrees. */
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
      /** The name of the message that the user has read, not its text. */
      readonly errorCode?: string
      readonly durationMs: number
      readonly sliceCount?: number
    }

type OpenedInstance = Pick<InstanceRecord, 'modality' | 'transferSyntaxUID' | 'numberOfFrames'>

/** The images and series that a scan has found. */
export type OpenedContents = {
  readonly images: readonly OpenedInstance[]
  readonly seriesCount: number
}

/** Which objects a source holds besides plain images. */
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
  /** The user has asked for something to be opened, and `launch` says in which way. */
  | { readonly type: 'openAsked'; readonly launch: 'menu' | 'library' | 'drop' | 'shell' }
  | { readonly type: 'openStarted'; readonly source: SourceType; readonly isReopened: boolean }
  | { readonly type: 'openRead'; readonly driveKind?: string; readonly isWarm?: boolean; readonly bytes?: number; readonly ms?: number }
  | ({ readonly type: 'openSucceeded'; readonly durationMs: number; readonly mix: ContentMix } & OpenedContents)
  | {
      readonly type: 'openFailed'
      readonly reason: EventProperties<'dicom_open_fail'>['reason']
      /** The images that were found although the opening failed. */
      readonly instances?: readonly OpenedInstance[]
      readonly files?: { readonly total: number; readonly dicom: number; readonly rejected: number }
      readonly disc?: CdOpenCode
      /** The path of a single file. Only the kind of the file is sent. */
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

/** Reports that only the summary at the end of the session uses. */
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

/** The class of the graphics processor, and how it was decided whether it may draw in full quality. */
export type GpuFacts = {
  readonly gpuClass?: EventProperties<'volume_open_result'>['gpu_class']
  readonly gpuPrompt?: EventProperties<'volume_open_result'>['gpu_prompt']
}

type VolumeReport =
  | ({
      readonly type: 'volumeOpened'
      readonly kind: Exclude<AdvancedWindowKind, 'segmentation'>
      readonly result: 'ok' | 'fail'
      /** Why the series was refused or did not load. */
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
      /** The error itself, from which its class is read. Its text is sanitised before it leaves the page. */
      readonly error?: unknown
      readonly modality?: string
      /** When absent, it is read from the error's text. */
      readonly decodeError?: EventProperties<'app_error'>['decode_error']
    }
  /** An event of the host, which sends its statistics through a page. */
  | { readonly type: 'hostEvent'; readonly event: MainAnalyticsEvent }

const listeners = new Set<(report: UsageReport) => void>()

export function reportUsage(report: UsageReport): void {
  for (const listener of listeners) listener(report)
}

export function onUsageReport(listener: (report: UsageReport) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

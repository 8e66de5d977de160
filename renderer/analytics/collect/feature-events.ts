/** Makes the events about everything but the opening of sources: features, ratings, volumes, errors. */
import type { Locale } from '#shared/windows/locale.ts'
import {
  bucketCineFps, bucketDurationMs, bucketLesionCount, bucketMeasureElapsed, bucketSliceCount, bucketThumbnailMs,
} from '../events/buckets.ts'
import { classifyErrorClass, mapDecodeError, mapDocumentErrorToFeatureResult, mapExportErrorCode, mapVolumeReason } from '../events/classify-failure.ts'
import { event, ifGiven, once, type Outgoing } from './outgoing.ts'
import type { UsageReport } from './usage-reports.ts'

/**
 * Counts app errors of the page and of the host together, because both use the key `app_error`.
 */
const APP_ERROR_SESSION_CAP = 20
/**
 * Holds for each step on its own, so a step that is repeated often leaves the room of the others
 * untouched.
 */
const VOLUME_MEASURE_STEP_CAP = 5

/**
 * Picks the member of the union by its type, so that each helper below sees only the fields of its
 * own kind of report.
 */
type Reports = { readonly [Type in UsageReport['type']]: Extract<UsageReport, { type: Type }> }

/** Each use of these opens a window or writes a file, so each is counted. */
const COUNTED_EACH_TIME: ReadonlySet<string> = new Set(['mpr', 'volume3d', 'export'])

/**
 * Only the result `failed` carries an error, which is mapped to a result of the table. Other
 * results pass as they are. The optional properties are looked up with `in`, because just some
 * members of the union have these fields.
 */
function featureResult(report: Reports['featureResult']): Outgoing {
  const { feature } = report
  const result = report.result === 'failed' ? mapDocumentErrorToFeatureResult(report.error) : report.result
  const properties = {
    feature,
    result,
    ecg_layout: 'ecgLayout' in report ? report.ecgLayout : undefined,
    cine_fps_bucket: 'fps' in report ? bucketCineFps(report.fps) : undefined,
    roi_type: 'roiType' in report ? report.roiType : undefined,
  }
  // The layout, the frame rate and the kind of region are not part of the key. After
  // `feature_result:roi:ok` was sent once, a second region of another kind is held back, while a
  // failure of a feature that had worked still goes out.
  return event('feature_result', properties, once('feature_result', feature, result))
}

function appError({ area, code, error, modality, decodeError }: Reports['appError']): Outgoing {
  const errorClass = classifyErrorClass(error)
  // Code may throw anything. An error gives its message, a thrown string is its own text, and any
  // other value leaves the text undefined.
  const text = error instanceof Error ? error.message : typeof error === 'string' ? error : undefined
  const properties = {
    area,
    error_class: errorClass,
    code,
    modality,
    decode_error: decodeError ?? (area === 'open' ? mapDecodeError(text) : undefined),
    error_message: text,
    // A stack begins with the error's text, and a line of that text could pass for a line of the stack.
    error_stack: error instanceof Error ? error.stack?.replace(error.message, '') : undefined,
  }
  return event('app_error', properties, ...appErrorLimits(area, errorClass, code))
}

/**
 * Two limits apply at once: the same area, class and code goes out once, and all app errors share
 * one cap. The limiter counts only events that pass every limit, so a repeated error does not use
 * up the cap.
 */
const appErrorLimits = (...parts: readonly string[]) => [once('app_error', ...parts), { key: 'app_error', times: APP_ERROR_SESSION_CAP }]

/**
 * The name is known only at run time, so this builds the object itself instead of calling `event`:
 * the type becomes the name and the other fields become the properties. With an empty list of
 * limits, each such event is sent.
 */
function hostEvent({ event: { type, ...properties } }: Reports['hostEvent']): Outgoing {
  // Events without these fields get a fallback, so the parts of the key are strings in any case.
  const { area = '', error_class = '', code = '' } = properties as Readonly<Record<string, string>>
  return { name: type, properties, limits: type === 'app_error' ? appErrorLimits(area, error_class, code) : [] }
}

function volumeMeasured(report: Reports['volumeMeasured']): Outgoing {
  const { step, modality, slices, lesions, durationMs, saved } = report
  // A modality of null is a given value and is sent as a text, whereas undefined leaves the
  // property without a value.
  const properties = {
    step,
    method: report.method,
    modality: modality === undefined ? undefined : (modality ?? ''),
    spacing_grade: report.spacingGrade,
    reason: report.reason,
    slices_bucket: ifGiven(slices, bucketSliceCount),
    tool: report.tool,
    export_kind: report.exportKind,
    lesion_count: ifGiven(lesions, bucketLesionCount),
    elapsed_bucket: ifGiven(durationMs, bucketMeasureElapsed),
    outcome: report.outcome,
    range_direction: report.rangeDirection,
    plane: report.plane,
    saved: ifGiven(saved, (isSaved) => (isSaved ? 'yes' : 'no') as 'yes' | 'no'),
  }
  return event('volume_measure', properties, { key: `volume_measure:${step}`, times: step === 'panel_open' ? 1 : VOLUME_MEASURE_STEP_CAP })
}

/**
 * Answers undefined for reports about opening and about the session. The collector then offers the
 * report to `openingEvent`, so a type handled here never gets there.
 */
export function featureEvent(report: UsageReport, locale: Locale): Outgoing | undefined {
  switch (report.type) {
    case 'featureUsed': {
      const { feature, angleBucket, enabled, exportKind } = report
      const encoder = exportKind === 'seriesVideo' ? { video_encoder: 'webcodecs' as const } : {}
      const properties = { feature, angle_bucket: angleBucket, enabled, export_kind: exportKind, ...encoder }
      // Angle, switch position and export kind are not in the key: turning a feature off after it
      // was turned on sends nothing more.
      return event('feature_used', properties, ...(COUNTED_EACH_TIME.has(feature) ? [] : [once('feature_used', feature)]))
    }
    case 'thumbnailMade': {
      const feature = 'series_thumbnails'
      const properties = { feature, thumb_ms_bucket: bucketThumbnailMs(report.durationMs), thumb_result: 'ok' } as const
      // Only the first thumbnail is reported, so its duration stands for the session. The key has
      // the same form as that of `featureUsed`, so both would share one use.
      return event('feature_used', properties, once('feature_used', feature))
    }
    case 'featureResult':
      return featureResult(report)
    case 'exportResult': {
      const { kind, format, result, durationMs, sliceCount } = report
      const code = mapExportErrorCode(report.errorCode)
      // A failed export must not claim that there was no error, so `none` becomes `other` when the
      // result is `error`. Without limits, each export is reported.
      return event('export_result', {
        kind,
        format,
        result,
        error_code: result === 'error' && code === 'none' ? 'other' : code,
        duration_bucket: bucketDurationMs(durationMs),
        slice_count_bucket: ifGiven(sliceCount, bucketSliceCount),
      })
    }

    case 'appRated':
    case 'featureRated': {
      const { stars, comment } = report
      // A comment of nothing but spaces counts as none, though the text itself is passed on
      // untrimmed.
      const given = { comment, has_comment: comment.trim() !== '', app_locale: locale }
      // Reads the stars from the narrowed report, since the ones taken out above may be undefined
      // for a feature.
      if (report.type === 'appRated') return event('app_rating_submitted', { ...given, stars: report.stars })
      const { feature, source: askedBy, modality } = report
      return event('feature_rating_submitted', { ...given, feature, stars, source: askedBy, modality })
    }
    case 'appRatingDismissed':
      return event('app_rating_dismissed', { reason: report.reason, app_locale: locale })
    case 'featureRatingDismissed':
      return event('feature_rating_dismissed', { feature: report.feature, reason: report.reason, app_locale: locale })

    case 'volumeOpened': {
      const { kind, result, reason, durationMs, gpuClass, gpuPrompt } = report
      // A reason counts only for a failure. One that comes with the result `ok` is dropped.
      return event('volume_open_result', {
        kind: kind === 'curvedMpr' ? 'curved_mpr' : kind,
        result,
        reason: result === 'fail' ? mapVolumeReason(reason ?? '') : undefined,
        duration_bucket: ifGiven(durationMs, bucketDurationMs),
        gpu_class: gpuClass,
        gpu_prompt: gpuPrompt,
      })
    }
    case 'volumeStrain':
      // Each level is sent once, so a session gives at most one `warn` and one `fail`.
      return event('volume_strain', { level: report.level }, once('volume_strain', report.level))
    case 'volumeMeasured':
      return volumeMeasured(report)

    case 'appError':
      return appError(report)
    case 'hostEvent':
      return hostEvent(report)
    default:
      return undefined
  }
}

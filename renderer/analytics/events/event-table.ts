/**
 * Every event that the pages send, and what each of its properties may hold. Whatever this table does not name or does
 * not accept never leaves the machine.
 */
import { isDiagnosticReasonCode } from '#shared/errors/diagnostic-reasons.ts'
import { sanitizeErrorStack } from '#shared/errors/error-text.ts'
import { MAX_RATING_COMMENT_CHARS } from '#shared/settings/limits.ts'
import { LOCALES } from '#shared/windows/locale.ts'
import {
  bucketCineFps, bucketCores, bucketCount, bucketDeviceMemoryGb, bucketDpr, bucketDurationMs, bucketFrames, bucketLesionCount,
  bucketMbPerS, bucketMeasureElapsed, bucketScreenWidth, bucketSizeBytes, bucketSliceCount, bucketSmallChanges,
  bucketStudiesOpened, bucketThumbnailMs,
} from './buckets.ts'
import { coarseAnalyticsModality } from './modality.ts'
import { errorTextForReport } from './private-words.ts'
import { flag, listOf, matching, oneOf, wholeNumber, type Test } from './values.ts'

/**
 * A test answers the value to send, possibly changed, or undefined to refuse it. The key is the
 * name of the property.
 */
type Properties = Readonly<Record<string, Test<unknown>>>
/** An event that lacks one of its "must" properties is not sent. */
type Event = { readonly must?: Properties; readonly may?: Properties }

/** The user's own words, which are meant for the makers of the program. */
const comment: Test<string> = (value) => (typeof value === 'string' ? value.trim().slice(0, MAX_RATING_COMMENT_CHARS) : undefined)

/**
 * Texts are made coarse instead of being refused: " mr " becomes "MR" and "DOE" becomes "unknown".
 * Only a value that is not text is refused.
 */
const modality: Test<string> = (value) => (typeof value === 'string' ? coarseAnalyticsModality(value) : undefined)
/** Leaves the property out where `modality` would answer "unknown". */
const knownModality: Test<string> = (value) => {
  const code = modality(value)
  return code === 'unknown' ? undefined : code
}
/**
 * Accepts "reason:range", where the reason is a known code and the range is a name of
 * `bucketCount`, such as "2-10". Both parts are checked against lists, so the given text itself
 * can be answered. A third part, as in "a:1:x", refuses the value.
 */
const issueCount: Test<string> = (value) => {
  const [reason, count, ...rest] = typeof value === 'string' ? value.split(':') : []
  return isDiagnosticReasonCode(reason) && rest.length === 0 && oneOf(...bucketCount.names)(count) ? (value as string) : undefined
}

const source = oneOf('folder', 'file', 'zip', 'cd')
/**
 * Built from the names that the bucketing function can answer, so renaming a range in `buckets.ts`
 * changes what is accepted here as well.
 */
const count = oneOf(...bucketCount.names)
const duration = oneOf(...bucketDurationMs.names)
const appLocale = oneOf(...LOCALES)
/**
 * A rating with 6 stars fails here. `app_rating_submitted` requires the property and is then not
 * sent at all, while `feature_rating_submitted` loses just this property.
 */
const stars: Test<number> = oneOf(1, 2, 3, 4, 5)
const gpuClass = oneOf('software', 'discrete', 'integrated', 'unknown')
const transferSyntaxClass = oneOf('uncompressed', 'rle', 'jpeg_baseline', 'jpeg_lossless', 'jpeg_ls', 'jpeg2000', 'video', 'other')
const decodeError = oneOf('unsupported_syntax', 'corrupt', 'out_of_memory', 'other')

/**
 * The two properties that `openInstanceDiagnosticProps` fills. They stand under `may` wherever
 * they are used, since an image may say nothing of its syntax or frames.
 */
const FIRST_INSTANCE = { transfer_syntax_class: transferSyntaxClass, frames_bucket: oneOf(...bucketFrames.names) }
/**
 * Required when a source opens or loads slowly, but optional in the milestones, so each event
 * spreads these into the part it needs.
 */
const CONTENTS = { displayable_files_bucket: count, series_count_bucket: count }
/**
 * Optional wherever it is spread in, so an event passes even when the speed or the kind of drive
 * cannot be told.
 */
const OPEN_SPEED = {
  launch: oneOf('menu', 'library', 'drop', 'shell', 'reopen'),
  drive_kind: oneOf('optical', 'removable', 'fixed', 'network', 'unknown'),
  cold: flag,
  size_bucket: oneOf(...bucketSizeBytes.names),
  mb_per_s_bucket: oneOf(...bucketMbPerS.names),
}
/**
 * One shape serves five events, which differ only by name; a change here changes them all. The
 * duration goes both as a whole number and as a range: 4200 belongs with "1-5s". Each is tested
 * alone, so the sender must derive the range from the same number.
 */
const LOAD_MILESTONE = {
  must: { source, duration_ms: wholeNumber, duration_bucket: duration },
  may: { ...CONTENTS, interleave: wholeNumber, leftover: wholeNumber, ...OPEN_SPEED },
}
/**
 * Written out by hand, because its limits differ from those of `bucketDurationMs`: 2 seconds is
 * "1-3s" here and "1-5s" there. Whatever fills `start_ms_bucket` or `hang_ms_bucket` has to use
 * these very words.
 */
const windowMs = oneOf('<1s', '1-3s', '3-10s', '10-30s', '30s+')

/**
 * `as const` keeps each name as a literal type, so an unlisted name is a type error as well as a
 * refused value. These names belong to `feature_used`; `feature_result` has a shorter list with
 * some words of its own, such as "histogram" against "roi_histogram".
 */
export const FEATURE_NAMES = [
  'mpr', 'volume3d', 'export', 'pdf_report', 'probe', 'bidirectional', 'region_wl', 'cine', 'minip', 'mip_jump',
  'gantry_tilt_notice', 'tilt_correction', 'cursor_value', 'video', 'ecg', 'sr_report', 'volume_crop', 'phase', 'key_images',
  'presentation_state', 'roi_histogram', 'pixel_inspector', 'series_thumbnails', 'linked_scroll', 'reference_lines',
  'linked_3d_cursor', 'multi_viewport_tips', 'curved_mpr_help', 'volume_measure', 'mr_window_auto', 'mr_window_reset',
  'mr_window_drift', 'mr3d_planning_panel', 'mr3d_planes', 'mr3d_tilt', 'mr3d_cloud', 'mr3d_lesions', 'volume3d_scalpel',
  'volume3d_scissors',
] as const

/**
 * The part that a property stands in decides what a refused value costs: under `must` the whole
 * event is dropped, under `may` just the property. An empty entry like `app_started` is still an
 * event and carries only the properties about the program. `as const satisfies` checks the shape
 * of each entry but keeps its exact type, from which `EventProperties` derives the types that
 * senders use; a plain annotation would lose them. What is left of `error_message` depends on the
 * open files last given to `setOpenFiles`.
 */
export const EVENTS = {
  app_installed: {},
  app_started: {},
  session_end: {
    must: {
      session_duration_bucket: duration,
      studies_opened_bucket: oneOf(...bucketStudiesOpened.names),
      layout_most_used: oneOf('1x1', '2x1', '2x2', '1x3'),
      theme_changes_bucket: oneOf(...bucketSmallChanges.names),
      language_changes_bucket: oneOf(...bucketSmallChanges.names),
      help_opened: flag,
      report_issue_opened: flag,
      shortcut_help_opened: flag,
      sidebar_pinned: flag,
    },
  },
  device_capabilities: {
    must: {
      webgl2: flag,
      webcodecs_h264_encode: flag,
      webcodecs_h264_decode: flag,
      webcodecs_hevc_decode: flag,
      gpu_vendor: oneOf('nvidia', 'amd', 'intel', 'apple', 'other', 'unknown'),
      memory_bucket: oneOf(...bucketDeviceMemoryGb.names),
      cores_bucket: oneOf(...bucketCores.names),
      screen_width_bucket: oneOf(...bucketScreenWidth.names),
      dpr_bucket: oneOf(...bucketDpr.names),
      theme: oneOf('dark', 'light'),
      windows_major: oneOf('10', '11', 'other'),
    },
    may: { gpu_class: gpuClass },
  },

  dicom_open_success: {
    must: { source, ...CONTENTS },
    may: {
      modality,
      scan_duration_ms: wholeNumber,
      scan_duration_bucket: duration,
      has_report: flag,
      has_video: flag,
      has_ecg: flag,
      has_sr: flag,
      has_pr: flag,
      has_ko: flag,
      has_phases: flag,
      ...FIRST_INSTANCE,
      ...OPEN_SPEED,
    },
  },
  dicom_open_fail: {
    must: { source, reason: oneOf('no_viewable', 'unavailable', 'zip_failed', 'error') },
    may: {
      modality,
      ...FIRST_INSTANCE,
      total_files_bucket: count,
      dicom_files_bucket: count,
      rejected_files_bucket: count,
      code: oneOf('no_disc', 'in_use', 'read_error', 'no_dicom'),
      file_kind: oneOf('dcm', 'image', 'pdf', 'zip', 'other', 'none'),
      decode_error: decodeError,
    },
  },
  dicom_first_image: LOAD_MILESTONE,
  dicom_series_switch: LOAD_MILESTONE,
  dicom_open_series_loaded: LOAD_MILESTONE,
  dicom_enrich_complete: LOAD_MILESTONE,
  dicom_fill_complete: LOAD_MILESTONE,
  dicom_load_slow: {
    must: {
      source,
      waited_ms: wholeNumber,
      waited_bucket: duration,
      phase: oneOf('scanning', 'waiting_first_image', 'filling', 'loading_pixels', 'enriching'),
      load_id: wholeNumber,
      ...CONTENTS,
    },
    may: { modality, ...FIRST_INSTANCE, stall_stage: oneOf('read', 'decode', 'render', 'unknown'), ...OPEN_SPEED },
  },
  dicom_issues: { must: { source, total_bucket: count, reasons: listOf(issueCount) }, may: { modality } },

  feature_used: {
    must: { feature: oneOf(...FEATURE_NAMES) },
    may: {
      export_kind: oneOf('current', 'layoutSnapshot', 'seriesZip', 'seriesVideo'),
      angle_bucket: oneOf('1-5', '5-15', '15+'),
      enabled: flag,
      video_encoder: oneOf('webcodecs'),
      thumb_ms_bucket: oneOf(...bucketThumbnailMs.names),
      thumb_result: oneOf('ok', 'decode_fail', 'no_pixels', 'cancelled', 'too_large'),
    },
  },
  feature_result: {
    must: {
      feature: oneOf(
        'histogram', 'gsps', 'phases', 'key_images', 'cine', 'pixel_inspector', 'roi', 'pdf_report', 'ecg', 'mip', 'sr_report',
        'video', 'tilt',
      ),
      result: oneOf('ok', 'malformed', 'unsupported', 'unsupported_codec', 'too_large', 'read_failed', 'wrong_kind'),
    },
    may: {
      ecg_layout: oneOf('standard12', 'stack'),
      cine_fps_bucket: oneOf(...bucketCineFps.names),
      roi_type: oneOf('rectangle', 'ellipse', 'freehand'),
    },
  },
  export_result: {
    must: {
      kind: oneOf('current', 'layoutSnapshot', 'seriesZip', 'seriesVideo'),
      format: oneOf('png', 'jpeg', 'webm', 'mp4'),
      result: oneOf('ok', 'cancel', 'error'),
      error_code: oneOf(
        'none', 'no_slices', 'capture_frame_failed', 'capture_viewport_failed', 'capture_slice_failed', 'unknown_kind',
        'video_recording_failed', 'session_not_found', 'no_frames_archive', 'no_frames_encode', 'mp4_unsupported',
        'ffmpeg_failed', 'layout_not_ready', 'other',
      ),
    },
    may: { duration_bucket: duration, slice_count_bucket: oneOf(...bucketSliceCount.names) },
  },
  volume_open_result: {
    must: { kind: oneOf('mpr', 'volume3d', 'curved_mpr'), result: oneOf('ok', 'fail') },
    may: {
      reason: oneOf('too_few_slices', 'repeated_position', 'not_ct', 'memory', 'webgl', 'unsupported', 'geometry', 'other'),
      duration_bucket: duration,
      gpu_class: gpuClass,
      gpu_prompt: oneOf('light', 'normal', 'not_shown', 'remembered_light', 'remembered_normal'),
    },
  },
  volume_strain: { must: { level: oneOf('warn', 'fail') } },
  volume_measure: {
    must: {
      step: oneOf(
        'panel_open', 'method_chosen', 'howto_opened', 'box_set', 'seed_picked', 'segmentation_done', 'segmentation_failed',
        'range_adjusted', 'correction_used', 'tool_used', 'preview_3d', 'completed', 'reset', 'export', 'error', 'result_saved',
        'result_opened', 'restore_result', 'rename', 'forget', 'result_deleted', 'delete_all',
      ),
    },
    may: {
      method: oneOf('abc', 'slice', 'auto'),
      modality,
      spacing_grade: oneOf('good', 'estimate', 'rough'),
      reason: oneOf(
        'preview_failed', 'export_failed', 'restore_failed', 'series_not_loaded', 'leaked', 'seed_out_of_range', 'nothing_found',
        'cancelled', 'no_pixel_spacing', 'memory', 'worker_failed', 'write_failed', 'too_large', 'other',
      ),
      slices_bucket: oneOf(...bucketSliceCount.names),
      tool: oneOf('pen', 'brush_add', 'brush_erase', 'livewire', 'keep_largest', 'smooth', 'part_remove', 'part_keep_only'),
      export_kind: oneOf('copy', 'csv', 'png'),
      lesion_count: oneOf(...bucketLesionCount.names),
      elapsed_bucket: oneOf(...bucketMeasureElapsed.names),
      outcome: oneOf('ok', 'partial', 'failed'),
      range_direction: oneOf('narrower', 'wider'),
      plane: oneOf('native', 'reformat'),
      saved: oneOf('yes', 'no'),
    },
  },

  app_rating_submitted: { must: { stars, comment, has_comment: flag }, may: { app_locale: appLocale } },
  app_rating_dismissed: { must: { reason: oneOf('never', 'later') }, may: { app_locale: appLocale } },
  feature_rating_submitted: {
    must: { feature: oneOf('3d', 'volume_measure'), comment, has_comment: flag, source: oneOf('auto', 'manual') },
    may: { stars, modality: oneOf('CT', 'MR'), app_locale: appLocale },
  },
  feature_rating_dismissed: {
    must: { feature: oneOf('3d', 'volume_measure'), reason: oneOf('never', 'later') },
    may: { app_locale: appLocale },
  },

  app_error: {
    must: {
      area: oneOf('viewer', 'mpr', 'volume3d', 'curved_mpr', 'open', 'volume_measure', 'render_process', 'gpu', 'other'),
      error_class: oneOf(
        'Error', 'TypeError', 'RangeError', 'ReferenceError', 'SyntaxError', 'AggregateError', 'AbortError', 'DataCloneError',
        'EncodingError', 'InvalidStateError', 'NetworkError', 'NotAllowedError', 'NotFoundError', 'NotSupportedError',
        'OperationError', 'QuotaExceededError', 'SecurityError', 'TimeoutError',
      ),
      code: oneOf(
        'uncaught', 'unhandled_rejection', 'error_boundary', 'webgl_context_lost', 'other', 'render_process_gone', 'child_process_gone',
      ),
    },
    may: {
      modality: knownModality,
      decode_error: decodeError,
      error_message: errorTextForReport,
      error_stack: sanitizeErrorStack,
    },
  },
  update_event: {
    must: {
      stage: oneOf('available', 'downloaded', 'failed', 'installed'),
      code: oneOf('none', 'network', 'checksum', 'publisher', 'verify_failed', 'disk', 'cancelled', 'other'),
    },
  },
  window_health: {
    must: { event: oneOf('opened', 'hang', 'previous_unclean'), windows_bucket: oneOf('1', '2', '3-4', '5+') },
    may: {
      window_index: oneOf('first', 'additional'),
      via: oneOf('open_with', 'shortcut'),
      start_ms_bucket: windowMs,
      hang_ms_bucket: windowMs,
      hung_at_exit: flag,
      session_age_bucket: oneOf('<1m', '1-10m', '10-60m', '1h+'),
      exit_hint: oneOf(
        'renderer_crash', 'gpu_crash', 'os_shutdown', 'update_install', 'close_hang', 'died_asleep', 'died_running', 'unknown',
      ),
    },
  },
} as const satisfies Readonly<Record<string, Event>>

/** Every event also carries these properties. */
const ABOUT_THE_PROGRAM = {
  app_version: matching(/^\d+\.\d+\.\d+[\w.+-]{0,20}$/),
  platform: oneOf('win32', 'darwin', 'linux', 'freebsd', 'openbsd', 'aix', 'sunos'),
  app_locale: appLocale,
  distribution: oneOf('web', 'store'),
}

export type EventName = keyof typeof EVENTS

/**
 * Reads the type of each property off its test: `source` becomes "folder", "file", "zip" or "cd".
 */
type Held<P> = { readonly [Name in keyof P]: P[Name] extends Test<infer Value> ? Value : never }
/**
 * An event without the part gives `unknown`, which changes nothing when it is joined to another
 * type by `&`. With `never` the whole event type would collapse.
 */
type Part<E, Key extends 'must' | 'may'> = E extends { readonly [K in Key]: infer P } ? Held<P> : unknown
type Optional<P> = { readonly [Name in keyof P]?: P[Name] | undefined }
/**
 * Senders and classifiers take their types from here, so a word removed from a list above turns up
 * as a type error where it is still answered, as in `collectDeviceCapabilities`. At run time
 * `admit` tests again, since types do not bind the values that arrive.
 */
export type EventProperties<Name extends EventName> = Part<(typeof EVENTS)[Name], 'must'> & Optional<Part<(typeof EVENTS)[Name], 'may'>>

/**
 * Goes through the tests and not through the given properties, so a property that no test names,
 * such as `patient`, is never even read.
 */
const keep = (tests: Properties, given: Readonly<Record<string, unknown>>) =>
  Object.entries(tests).flatMap(([name, test]) => {
    const value = Object.hasOwn(given, name) ? test(given[name]) : undefined
    // Compares with undefined and not by truth: an accepted false, 0 or empty comment must stay.
    // The value kept is the answer of the test, not what was given.
    return value === undefined ? [] : [[name, value] as const]
  })

/**
 * Answers the properties of an event that may leave the machine. Answers undefined when the event is not in the table
 * or lacks a property that it must have.
 */
export function admit(name: string, given: Readonly<Record<string, unknown>>): Record<string, unknown> | undefined {
  // Names such as `constructor` exist on every object by inheritance; without this check they
  // would pass as events that need no properties.
  if (!Object.hasOwn(EVENTS, name)) return undefined
  const { must = {}, may = {} }: Event = EVENTS[name as EventName]
  const needed = keep(must, given)
  // `keep` gives at most one pair for each test, so a smaller count means that a needed property
  // is absent or refused. With `stars: 6`, `app_rating_submitted` keeps two of three and is
  // dropped.
  if (needed.length < Object.keys(must).length) return undefined
  // Properties about the program never stop an event: a malformed version is just left out.
  // `app_version` takes "1.5.0" or "1.5.0-beta", with at most 20 characters after the numbers.
  // Where names repeat, as `app_locale` does in the rating events, the later entry wins, but both
  // went through the same test.
  return Object.fromEntries([...keep(ABOUT_THE_PROGRAM, given), ...needed, ...keep(may, given)])
}

/** Reduces a failure to one of a few kinds before it leaves the machine. */
import { parseDicomLimitCode } from '#shared/settings/limits.ts'
import type { ObjectError } from '#shared/dicom/object-records.ts'
import { EVENTS, type EventProperties } from './event-table.ts'

type ExportErrorCode = EventProperties<'export_result'>['error_code']
type VolumeReason = NonNullable<EventProperties<'volume_open_result'>['reason']>
type ErrorClass = EventProperties<'app_error'>['error_class']

const VOLUME_REASONS: Readonly<Record<string, VolumeReason>> = {
  too_few_slices: 'too_few_slices',
  mr_too_few_slices: 'too_few_slices',
  duplicate_positions: 'repeated_position',
  repeated_position: 'repeated_position',
  unsupported_modality: 'not_ct',
  not_ct: 'not_ct',
  memory: 'memory',
  webgl: 'webgl',
  webgl_lost: 'webgl',
  unsupported: 'unsupported',
  localizer_series: 'unsupported',
  missing_pixel_data: 'unsupported',
  inconsistent_geometry: 'unsupported',
  bad_spacing: 'unsupported',
  irregular_spacing: 'unsupported',
  mr_thick_slices: 'unsupported',
  mr_derived_series: 'unsupported',
  in_colour: 'unsupported',
  geometry: 'geometry',
}

/** Sorts the reasons why a series does not open in an advanced window. */
export const mapVolumeReason = (code: string): VolumeReason => (Object.hasOwn(VOLUME_REASONS, code) ? VOLUME_REASONS[code]! : 'other')

/**
 * A failed export is sorted by what the text of its error, or the name of its message, contains. The first entry that
 * fits counts.
 */
const EXPORT_ERRORS: readonly (readonly [ExportErrorCode, ...fragments: string[]])[] = [
  ['no_slices', 'no slices', 'noslices'],
  ['capture_frame_failed', 'capture frame', 'captureframe'],
  ['capture_viewport_failed', 'capture viewport', 'captureviewport'],
  ['capture_slice_failed', 'capture slice', 'captureslice'],
  ['unknown_kind', 'unknown export', 'unknownkind'],
  ['video_recording_failed', 'video recording', 'videorecording'],
  ['session_not_found', 'session not found', 'sessionnotfound'],
  ['no_frames_archive', 'no frames to archive', 'noframesarchive'],
  ['no_frames_encode', 'no frames to encode', 'noframesencode'],
  ['mp4_unsupported', 'cannot create mp4', 'mp4 oluşturamıyor', 'mp4unsupported'],
  ['ffmpeg_failed', 'ffmpeg'],
  ['layout_not_ready', 'layoutsnapshot', 'layout snapshot', 'not ready'],
]

export function mapExportErrorCode(error: string | undefined): ExportErrorCode {
  if (!error) return 'none'
  const text = error.toLowerCase()
  return EXPORT_ERRORS.find(([, ...fragments]) => fragments.some((fragment) => text.includes(fragment)))?.[0] ?? 'other'
}

/** Sorts errors of decoding images. Answers undefined for an error that is not about reading an image. */
export function mapDecodeError(error: string | undefined): EventProperties<'app_error'>['decode_error'] {
  if (!error) return undefined
  if (parseDicomLimitCode(error)) return 'other'
  const text = error.toLowerCase()
  const says = (...words: string[]) => words.some((word) => text.includes(word))
  if (says('path_allowlist', 'path not allowed')) return undefined
  if (says('unsupported') && says('syntax', 'transfer', 'codec', 'encoding')) return 'unsupported_syntax'
  if (says('out of memory', 'outofmemory', 'allocation failed', 'array buffer allocation')) return 'out_of_memory'
  if (says('corrupt', 'truncated', 'malformed', 'invalid dicom', 'parse error')) return 'corrupt'
  return says('decode', 'pixel data', 'wadouri') ? 'other' : undefined
}

const OBJECT_ERRORS: Readonly<Record<ObjectError | 'parseError', EventProperties<'feature_result'>['result']>> = {
  pathDenied: 'read_failed',
  readFailed: 'read_failed',
  sourceChanged: 'read_failed',
  tooLarge: 'too_large',
  notPdf: 'wrong_kind',
  notVideo: 'wrong_kind',
  notEcg: 'wrong_kind',
  notReport: 'wrong_kind',
  notPresentationState: 'wrong_kind',
  unsupported: 'unsupported',
  malformed: 'malformed',
  parseError: 'malformed',
}

export const mapDocumentErrorToFeatureResult = (error: ObjectError | 'parseError') => OBJECT_ERRORS[error]

/** The kinds of errors that belong to the browser or the language keep their names. All others count as plain errors. */
export function classifyErrorClass(error: unknown): ErrorClass {
  return EVENTS.app_error.must.error_class(error instanceof Error ? error.name : undefined) ?? 'Error'
}

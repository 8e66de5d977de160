/** Problems that the user is not asked about. They are counted but never described. */
const DIAGNOSTIC_REASON_CODES = [
  'slice_decode_failed',
  'slice_read_failed',
  'frame_count_truncated',
  'instance_parse_failed',
  'parse_worker_unavailable',
  'series_load_failed',
  'library_store_corrupt',
  'export_frame_failed',
  'export_slice_count_mismatch',
  'mp4_encoder_unavailable',
  'volume_build_failed',
  'viewport_render_crashed',
  'document_open_failed',
  'renderer_origin_migration_failed',
  'dicomdir_read_failed',
] as const

export type DiagnosticReasonCode = (typeof DIAGNOSTIC_REASON_CODES)[number]

export type DiagnosticIssue = { readonly reason: DiagnosticReasonCode; readonly seriesUID?: string }

export function isDiagnosticReasonCode(value: unknown): value is DiagnosticReasonCode {
  return (DIAGNOSTIC_REASON_CODES as readonly unknown[]).includes(value)
}

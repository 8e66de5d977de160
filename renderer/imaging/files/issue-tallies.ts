/** Counts problems that the user is not asked about, for each series and for the source that is being opened. */
import type { DiagnosticReasonCode } from '#shared/errors/diagnostic-reasons.ts'

type IssueCounts = Readonly<Partial<Record<DiagnosticReasonCode, number>>>

type Tally = Partial<Record<DiagnosticReasonCode, number>>

/** These problems arise while a source is being opened, before a series is known. */
const OPEN_BUCKET_CODES: ReadonlySet<DiagnosticReasonCode> = new Set([
  'instance_parse_failed',
  'parse_worker_unavailable',
  'frame_count_truncated',
  'dicomdir_read_failed',
  'slice_read_failed',
])

const bySeries = new Map<string, Tally>()
let open: Tally = {}

function add(tally: Tally, reason: DiagnosticReasonCode): void {
  tally[reason] = (tally[reason] ?? 0) + 1
}

export function noteIssue(reason: DiagnosticReasonCode, options?: { readonly seriesUID?: string }): void {
  if (options?.seriesUID) {
    const tally = bySeries.get(options.seriesUID) ?? {}
    bySeries.set(options.seriesUID, tally)
    add(tally, reason)
  } else if (OPEN_BUCKET_CODES.has(reason)) {
    add(open, reason)
  }
}

export function getSeriesIssueCounts(seriesUID: string): IssueCounts {
  return { ...bySeries.get(seriesUID) }
}

export function resetSeriesIssues(seriesUID: string): void {
  bySeries.delete(seriesUID)
}

export function takeOpenIssueCounts(): IssueCounts {
  const counts = open
  open = {}
  return counts
}

export function clearOpenIssueCounts(): void {
  open = {}
}

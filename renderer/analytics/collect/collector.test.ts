/*
 * Hands usage reports to a collector and checks which events come out and with what properties.
 * `collect` plays its steps in order: a report is taken at once, a number moves the clock on by
 * that many milliseconds. As the clock is the test's own, limits per minute and the length of a
 * session need no waiting.
 */
import { expect, it } from 'vitest'
import { createCollector } from './collector.ts'
import type { UsageReport } from './usage-reports.ts'

const MIB = 2 ** 20

function collect(...steps: readonly (UsageReport | number)[]) {
  const sent: [name: string, properties: Record<string, unknown>][] = []
  let now = 0
  // The way through JSON drops undefined properties and keeps a copy of the others as they were at
  // the moment of sending.
  const collector = createCollector((name, properties) => void sent.push([name, JSON.parse(JSON.stringify(properties))]), () => 'tr', () => now)
  for (const step of steps) {
    if (typeof step === 'number') now += step
    else collector.take(step)
  }
  return { sent, names: sent.map(([name]) => name), collector }
}

const contents = { images: [{ modality: 'CT' }], seriesCount: 1 }
const started: UsageReport = { type: 'openStarted', source: 'folder', isReopened: false }
const failed = (modality: string): UsageReport => ({ type: 'openFailed', reason: 'no_viewable', instances: [{ modality }] })
const used = (feature: 'probe' | 'mpr'): UsageReport => ({ type: 'featureUsed', feature })
/**
 * The error is made here, so its stack has a line of this file, which the last test looks for.
 */
const error = (message: string, area: 'viewer' | 'mpr' = 'viewer'): UsageReport => ({ type: 'appError', area, code: 'uncaught', error: new Error(message) })
const measured = (step: 'panel_open' | 'export'): UsageReport => ({ type: 'volumeMeasured', step })

// The number is the count of events expected. For the failed openings, CT fails at 0, 30 and 61
// seconds and MR at 30: the second CT falls within a minute of the first and is dropped, which
// leaves 3. Of the two viewer errors only one is sent although their texts differ. Six exports
// give 5 events and two panels 1, together 6.
it.each<[string, (UsageReport | number)[], number]>([
  ['a feature once', [used('probe'), used('probe')], 1],
  ['a window each time', [used('mpr'), used('mpr')], 2],
  ['a result once, another one too', [
    { type: 'featureResult', feature: 'pdf_report', result: 'ok' }, { type: 'featureResult', feature: 'pdf_report', result: 'ok' },
    { type: 'featureResult', feature: 'pdf_report', result: 'failed', error: 'tooLarge' },
  ], 2],
  ['a failed opening once a minute, for each modality', [started, failed('CT'), 30_000, failed('CT'), failed('MR'), 31_000, failed('CT')], 3],
  ['an error once, for each area', [error('a'), error('b'), error('a', 'mpr')], 2],
  ['a step of a measurement five times, its panel once', [...Array.from({ length: 6 }, () => measured('export')), measured('panel_open'), measured('panel_open')], 6],
  ['nothing of an opening before there is one', [failed('CT'), { type: 'openIssues', reasonCounts: { slice_read_failed: 1 } }], 0],
  ['no issues without any', [started, { type: 'openIssues', reasonCounts: { slice_read_failed: 0 } }], 0],
])('sends %s', (_, steps, count) => {
  expect(collect(...steps).sent).toHaveLength(count)
})

// Six areas with four codes make 24 different errors, of which the last four are over the limit.
it('sends twenty different errors at most', () => {
  const codes = ['uncaught', 'unhandled_rejection', 'error_boundary', 'other'] as const
  const areas = ['viewer', 'mpr', 'volume3d', 'curved_mpr', 'open', 'volume_measure'] as const
  expect(collect(...areas.flatMap((area) => codes.map((code): UsageReport => ({ type: 'appError', area, code })))).sent).toHaveLength(20)
})

// What was read before the opening started does not count for it, so the first event has no size.
// Then 10 MiB in 1000 ms fall into 5-20 MB/s and below 0.1 GB, and the warm read turns `cold` to
// false. Reopening clears drive, size and speed again, but the opening stays warm.
it('tells with every event of an opening how it was opened and read', () => {
  const slow: UsageReport = { type: 'openSlow', waitedMs: 30_000, phase: 'scanning', loadId: 1, ...contents }
  const { sent } = collect(
    { type: 'openRead', bytes: 1, ms: 1 }, { type: 'openAsked', launch: 'drop' }, started, slow,
    { type: 'openRead', driveKind: 'removable' }, { type: 'openRead', bytes: 10 * MIB, ms: 1000, isWarm: true }, slow,
    { ...started, isReopened: true }, slow,
  )
  const speedOf = ({ launch, drive_kind, cold, size_bucket, mb_per_s_bucket }: Record<string, unknown>) => [launch, drive_kind, cold, size_bucket, mb_per_s_bucket]
  expect(sent.map(([, properties]) => speedOf(properties))).toEqual([
    ['drop', undefined, true, undefined, undefined],
    ['drop', 'removable', false, '<0.1GB', '5-20'],
    ['reopen', undefined, false, undefined, undefined],
  ])
})

// Unlike other failures, this one is sent even without an opening before it, and its source is
// `cd` even when a folder was opened last.
it('counts a missing disc as one, whatever is open', () => {
  const missing: UsageReport = { type: 'openFailed', reason: 'unavailable', disc: 'NO_DISC' }
  for (const before of [[], [started]]) {
    expect(collect(...before, missing).sent).toMatchObject([['dicom_open_fail', { source: 'cd', reason: 'unavailable', code: 'no_disc' }]])
  }
})

// Three failures fall into the range 2-10. A reason with a count of 0 is left out of the list.
it('counts issues in ranges', () => {
  const { sent } = collect(started, { type: 'openIssues', reasonCounts: { slice_decode_failed: 3, export_frame_failed: 0 } })
  expect(sent).toEqual([['dicom_issues', { source: 'folder', total_bucket: '2-10', reasons: ['slice_decode_failed:2-10'] }]])
})

// Both layouts are used once, and the one used first is reported. 61 seconds fall into 1-5
// minutes.
it('sums the session up once', () => {
  const { sent, collector } = collect(
    started, { type: 'layoutUsed', layout: '2x1' }, { type: 'layoutUsed', layout: '1x3' }, { type: 'themeChanged' },
    { type: 'sidebarPinned', isPinned: false }, { type: 'helpOpened' }, 61_000,
  )
  collector.end()
  // A second end must not send a second sum.
  collector.end()
  expect(sent).toEqual([['session_end', {
    session_duration_bucket: '1-5m', studies_opened_bucket: '1', layout_most_used: '2x1', theme_changes_bucket: '1', language_changes_bucket: '0',
    help_opened: true, report_issue_opened: false, shortcut_help_opened: false, sidebar_pinned: false,
  }]])
})

// Success and cancelling both give `none`. A failure without a code gives `other`, and a known
// code loses its prefix and is written in snake case.
it('keeps an export’s failure from passing for none', () => {
  const exported = (result: 'ok' | 'error' | 'cancel', errorCode?: string): UsageReport => ({
    type: 'exportResult', kind: 'current', format: 'png', result, durationMs: 1, ...(errorCode && { errorCode }),
  })
  const { sent } = collect(exported('ok'), exported('cancel'), exported('error'), exported('error', 'exportErrors.noSlices'))
  const results = sent.filter(([name]) => name === 'export_result')
  expect(results.map(([, { error_code }]) => error_code)).toEqual(['none', 'none', 'other', 'no_slices'])
  expect(sent.find(([name]) => name === 'feature_used')).toEqual(['feature_used', { feature: 'export', export_kind: 'current' }])
})

// In V8 a stack begins with the error's message, so a second line of the message that starts with
// "at" looks like a call. It could carry a user's data, here the name in brackets, and must not be
// sent.
it('takes no line of an error’s text for one of its stack', () => {
  const [sent] = collect(error('Not a number:\nat Quux (Zelda:12)')).sent
  expect(sent![1].error_stack).toMatch(/at .*collector\.test/)
  expect(sent![1].error_stack).not.toContain('Zelda')
})

/** Makes the events about the opening of sources: how far it got, how long it took, what went wrong. */
import { isDiagnosticReasonCode } from '#shared/errors/diagnostic-reasons.ts'
import type { SourceType } from '#shared/studies/library-records.ts'
import { bucketCount, bucketDurationMs } from '../events/buckets.ts'
import { classifyAnalyticsFileKind, mapCdUnavailableCode, openInstanceDiagnosticProps } from '../events/classify-open.ts'
import { pickCoarseModality } from '../events/modality.ts'
import type { OpenSpeed } from './open-speed.ts'
import { event, ifGiven, type Outgoing } from './outgoing.ts'
import type { OpenedContents, UsageReport } from './usage-reports.ts'

/**
 * The wait runs from the last failure that was sent, since those held back are not recorded. Of
 * equal failures after 0, 30 and 60 seconds, the first and the third go out.
 */
const OPEN_FAIL_COOLDOWN_MS = 60_000

/**
 * A negative duration becomes 0 and 12.6 becomes 13, but the bucket is chosen from the value as it
 * came.
 */
const durationProps = (ms: number) => ({ duration_ms: Math.max(0, Math.round(ms)), duration_bucket: bucketDurationMs(ms) })

const contentsOf = ({ images, seriesCount }: OpenedContents) => ({
  displayable_files_bucket: bucketCount(images.length),
  series_count_bucket: bucketCount(seriesCount),
})

/**
 * The modality comes from the first image that has one, the other properties from the very first
 * image, so the two may describe different images. An empty list gives no modality.
 */
const kindOf = (images: OpenedContents['images']) => ({
  modality: images.find(({ modality }) => modality)?.modality, ...openInstanceDiagnosticProps(images[0]),
})

function openIssues({ reasonCounts, modality }: Extract<UsageReport, { type: 'openIssues' }>, source: SourceType): Outgoing | undefined {
  // Drops codes that are not on the known list and counts of zero. If nothing is left, no event is
  // made.
  const counted = Object.entries(reasonCounts).filter(([reason, count]) => isDiagnosticReasonCode(reason) && count > 0)
  if (counted.length === 0) return undefined
  const total = counted.reduce((sum, [, count]) => sum + count, 0)
  // The exact counts are summed before bucketing, so 3 and 4 give the bucket of 7. Sorting makes
  // the list independent of the order in which the reasons were counted.
  const reasons = counted.map(([reason, count]) => `${reason}:${bucketCount(count)}`).toSorted()
  return event('dicom_issues', { source, modality, total_bucket: bucketCount(total), reasons })
}

/**
 * The collector calls this only when a source is known, and passes the speed as measured so far.
 * Properties of the speed that were not measured yet are simply absent.
 */
export function openingEvent(report: UsageReport, source: SourceType, speed: OpenSpeed): Outgoing | undefined {
  switch (report.type) {
    case 'openSucceeded': {
      const { images, durationMs, mix } = report
      // A scan that found no images is not reported as a success.
      if (images.length === 0) return undefined
      return event('dicom_open_success', {
        source,
        ...contentsOf(report),
        ...kindOf(images),
        scan_duration_ms: Math.max(0, Math.round(durationMs)),
        scan_duration_bucket: bucketDurationMs(durationMs),
        has_report: mix.hasReport,
        has_video: mix.hasVideo,
        has_ecg: mix.hasEcg,
        has_sr: mix.hasSr,
        has_pr: mix.hasPr,
        has_ko: mix.hasKo,
        has_phases: mix.hasPhases,
        ...speed,
      })
    }
    case 'openFailed': {
      const { reason, instances = [], files, disc, path } = report
      const modality = pickCoarseModality(instances)
      const properties = {
        source,
        reason,
        modality,
        total_files_bucket: ifGiven(files?.total, bucketCount),
        dicom_files_bucket: ifGiven(files?.dicom, bucketCount),
        rejected_files_bucket: ifGiven(files?.rejected, bucketCount),
        code: ifGiven(disc, mapCdUnavailableCode),
        file_kind: ifGiven(path, classifyAnalyticsFileKind),
      }
      // Source, reason and modality form the key, so a failure that differs in one of them is sent
      // at once.
      return event('dicom_open_fail', properties, { key: `dicom_open_fail:${source}:${reason}:${modality}`, everyMs: OPEN_FAIL_COOLDOWN_MS })
    }
    case 'openMilestone': {
      const { milestone, durationMs, interleave, leftover } = report
      // The name is put together from the milestone, as in `dicom_first_image`, so a new milestone
      // needs its own entry in the table of events.
      return event(`dicom_${milestone}`, { source, ...durationProps(durationMs), ...contentsOf(report), interleave, leftover, ...speed })
    }
    case 'openSlow': {
      const { waitedMs, phase, loadId, images, stallStage } = report
      return event('dicom_load_slow', {
        source,
        waited_ms: Math.max(0, Math.round(waitedMs)),
        waited_bucket: bucketDurationMs(waitedMs),
        phase,
        load_id: loadId,
        ...contentsOf(report),
        ...kindOf(images),
        stall_stage: stallStage,
        ...speed,
      })
    }
    case 'openIssues':
      return openIssues(report, source)
    // Reports such as `openStarted` and `openRead` end here. They only change what the collector
    // remembers for later events.
    default:
      return undefined
  }
}

/** How the source was opened and how fast its files came. Every event about this opening carries it. */
import type { SourceType } from '#shared/studies/library-records.ts'
import { bucketMbPerS, bucketSizeBytes } from '../events/buckets.ts'
import { EVENTS, type EventProperties } from '../events/event-table.ts'
import type { UsageReport } from './usage-reports.ts'

type Report<T extends UsageReport['type']> = Extract<UsageReport, { type: T }>
export type OpenSpeed = Pick<EventProperties<'dicom_load_slow'>, 'launch' | 'drive_kind' | 'cold' | 'size_bucket' | 'mb_per_s_bucket'>

type OpenContext = {
  /** From what kind of source the images come. It is absent before the first one is opened. */
  readonly source?: SourceType
  readonly speed: OpenSpeed
}

export const NOTHING_OPENED: OpenContext = { speed: {} }

export function afterOpenStarted(launch: Report<'openAsked'>['launch'], { source, isReopened }: Report<'openStarted'>): OpenContext {
  return { source, speed: { launch: isReopened ? 'reopen' : launch, cold: !isReopened } }
}

export function afterOpenRead(context: OpenContext, { driveKind, isWarm, bytes, ms }: Report<'openRead'>): OpenContext {
  if (!context.source) return context
  const speed = {
    ...context.speed,
    ...(driveKind !== undefined && { drive_kind: EVENTS.dicom_load_slow.may.drive_kind(driveKind) ?? 'unknown' }),
    ...(isWarm && { cold: false }),
    ...(bytes !== undefined && { size_bucket: bucketSizeBytes(bytes) }),
    ...(bytes !== undefined && ms !== undefined && { mb_per_s_bucket: bucketMbPerS(bytes, ms) }),
  }
  return { ...context, speed }
}

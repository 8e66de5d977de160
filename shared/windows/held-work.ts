/** What the user has made in a window and loses with it: how much there is of each kind. */
import { isPlainRecord } from '../plain-record.ts'

export const WORK_KINDS = ['lesions', 'lengths', 'angles', 'points', 'outlines', 'arrows', 'notes', 'centerlines', 'cuts', 'exports'] as const
export type WorkKind = (typeof WORK_KINDS)[number]
export type HeldWork = Readonly<Partial<Record<WorkKind, number>>>

/** All that the records hold together. It has only the kinds of which there is something. */
export function allWork(...records: readonly HeldWork[]): HeldWork {
  const sums = WORK_KINDS.map((kind) => [kind, records.reduce((sum, held) => sum + (held[kind] ?? 0), 0)] as const)
  return Object.fromEntries(sums.filter(([, count]) => count > 0))
}

export const holdsAny = (held: HeldWork): boolean => Object.keys(allWork(held)).length > 0

/** Reads what a page says of itself. */
export function readHeldWork(raw: unknown): HeldWork {
  if (!isPlainRecord(raw)) return {}
  return allWork(Object.fromEntries(Object.entries(raw).filter(([, count]) => Number.isSafeInteger(count))) as HeldWork)
}

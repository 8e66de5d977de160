/** Tells which positions in the patient can be compared: those that are measured in one space. */
import type { InstanceRecord } from '../images/instance-record.ts'
import { remember } from '../remember.ts'
import type { IndexSeries, IndexStudy } from './study-index.ts'

export type Space = {
  /** The UID of its frame of reference. Absent where the file names none. */
  readonly frameOfReference?: string | undefined
  readonly study?: string | undefined
}

/** Whether positions can be compared. A space without a name may be any of its study, but on another day the patient has lain elsewhere. */
export const mayShareSpace = (a: Space, b: Space): boolean =>
  a.frameOfReference && b.frameOfReference ? a.frameOfReference === b.frameOfReference : !a.study || !b.study || a.study === b.study

/** The spaces of a series. Nearly all have one. */
export const spacesOf = remember((instances: readonly InstanceRecord[]): readonly Space[] => {
  const study = instances[0]?.studyInstanceUID
  const named = new Set(instances.flatMap(({ frameOfReferenceUID }) => frameOfReferenceUID?.trim() || []))
  return named.size > 0 ? Array.from(named, (frameOfReference) => ({ frameOfReference, study })) : [{ study }]
})

/** The one space to which linked scroll counts a series. If it names none, this is the first that its study names, or else the study itself. */
export const linkedSpaceOf = remember(({ study, series }: { readonly study: IndexStudy; readonly series: IndexSeries }): string => {
  for (const { instances } of [series, ...study.series]) {
    const named = spacesOf(instances)[0]?.frameOfReference
    if (named) return named
  }
  return study.key
})

import { useMemo } from 'react'
import { useStore } from 'zustand'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { lastingSeriesUid } from '#shared/studies/series-queries.ts'
import type { Lesion } from '../../lesions/index.ts'
import { useActiveLesion, useMeasuredSeries, useStack } from '../measured/use-measured-cell.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { isSavedUnchanged } from './unsaved.ts'

export const useStudyResults = (studyInstanceUID: string) => useStore(resultsOfStudy(studyInstanceUID).state)

/** True if the active lesion is saved as it is now. */
export function useIsSaved(): boolean {
  const { results } = useStudyResults(useMeasuredSeries().studyInstanceUID)
  const lesion = useActiveLesion()
  const stack = useStack()
  return isSavedUnchanged(lesion, stack, results)
}

/** The number of saved lesions of a series, for the list of series. */
export const useSavedVolumeCount = (studyKey: string, seriesInstanceUID: string): number =>
  useStore(resultsOfStudy(studyKey).state, ({ results }) => results.filter((record) => record.seriesInstanceUID === lastingSeriesUid(seriesInstanceUID)).length)

/**
 * True if the lesion is, or would now be, saved on screen only. `record` is what was saved of it, unless it has changed
 * since.
 */
export function useIsOnScreenOnly(studyInstanceUID: string, record: VolumeResultRecord | undefined): boolean {
  const { remember } = useStudyResults(studyInstanceUID)
  return !remember && (!record || resultsOfStudy(studyInstanceUID).isHeld(record.id))
}

/** The saved records of these lesions as the study has them now, in the order of the lesions. */
export function useRecordsOf(studyInstanceUID: string, lesions: readonly Lesion[]): readonly VolumeResultRecord[] {
  const { results } = useStudyResults(studyInstanceUID)
  return useMemo(
    () => lesions.flatMap(({ saved }) => results.find(({ id }) => id === saved?.record.id) ?? []),
    [results, lesions],
  )
}

/** The lesions that the user has measured and saved in the series that is shown. */
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { lastingSeriesUid } from '#shared/studies/series-queries.ts'
import { studyKeyOf } from '#shared/studies/study-key.ts'
import type { AdvancedViewerSession } from '#shared/windows/window-records.ts'

type SavedLesions = {
  readonly seriesInstanceUID: string
  readonly lesions: readonly VolumeResultRecord[]
  readonly isLoading: boolean
  readonly hasFailed: boolean
}

const NONE: SavedLesions = { seriesInstanceUID: '', lesions: [], isLoading: false, hasFailed: false }

export const savedLesions = createStore<SavedLesions>(() => NONE)

/** Only lesions with outlines can be shown in the volume. */
const isSeriesLesionRecord = (record: VolumeResultRecord, seriesInstanceUID: string): boolean =>
  record.seriesInstanceUID === lastingSeriesUid(seriesInstanceUID) && record.outlines.length > 0

export async function readSeriesLesions({ seriesInstanceUID, instances }: Pick<AdvancedViewerSession, 'seriesInstanceUID' | 'instances'>): Promise<void> {
  const image = instances.find(({ studyInstanceUID }) => studyInstanceUID)
  if (!image?.studyInstanceUID) return savedLesions.setState({ ...NONE, seriesInstanceUID }, true)
  if (savedLesions.getState().seriesInstanceUID !== seriesInstanceUID) savedLesions.setState({ ...NONE, seriesInstanceUID, isLoading: true }, true)
  const answer = await vexa.volumeMeasure.load(studyKeyOf(image.studyInstanceUID, image)).then(
    ({ results }) => ({ lesions: results.filter((record) => isSeriesLesionRecord(record, seriesInstanceUID)), hasFailed: false }),
    (error: unknown) => {
      console.error('The saved lesions could not be read:', error)
      return { lesions: [], hasFailed: true }
    },
  )
  const { seriesInstanceUID: shown, lesions: before } = savedLesions.getState()
  if (shown !== seriesInstanceUID) return
  // If nothing has changed, the old list is kept, so that the lesions are not built again.
  const lesions = JSON.stringify(answer.lesions) === JSON.stringify(before) ? before : answer.lesions
  savedLesions.setState({ ...answer, lesions, isLoading: false })
}

/** Lesions are measured in the main window, so they are read again whenever the user comes back from another window. */
export function useSeriesLesions(session: AdvancedViewerSession): SavedLesions {
  useEffect(() => {
    const readNow = () => void readSeriesLesions(session)
    readNow()
    window.addEventListener('focus', readNow)
    return () => window.removeEventListener('focus', readNow)
  }, [session])
  return useStore(savedLesions)
}

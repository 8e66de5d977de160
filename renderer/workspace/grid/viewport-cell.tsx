import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import { VOLUME_MEASURE_ENABLED } from '#shared/settings/build-settings.ts'
import { withOwnUids } from '#shared/images/own-uids.ts'
import { phaseSiblingsInStudy } from '#shared/studies/series-queries.ts'
import { reportUsage } from '../../analytics/index.ts'
import { isExporting, noteCopied, useIsExporting } from '../../export/index.ts'
import { viewportIdForSlot } from '../../imaging/index.ts'
import { NonImagePane } from '../../objects/index.ts'
import {
  DicomViewport, type PatientTexts, type StackViewportCallbacks, type StackViewportProps,
} from '../../viewer/index.ts'
import { checkVolumeMeasureEligibility, isVolumeMeasureModality, VolumeMeasureCellControl } from '../../volume-measure/index.ts'
import { CellMessage } from './cell-message.tsx'
import {
  assignPhaseToSlot, findSeries, isBusy, noteCellProgress, noteSlice, pickPoint, scanSessionApi,
  useKeyImages, useOverlayPreferences, useScanSession, useViewportSlots, viewportHandles, type ListedSeries,
} from '../../session/index.ts'
import { noteCellReady } from '../usage/follow-loading.ts'
import { ViewerErrorBoundary } from './viewer-error-boundary.tsx'

type CellProps = { readonly slot: number; readonly isActive: boolean }

/** What one cell of the grid shows. */
export function ViewportCell({ slot, isActive }: CellProps) {
  const { t } = useTranslation('viewer')
  const seriesUID = useViewportSlots(({ series }) => series[slot] ?? null)
  const epoch = useScanSession((session) => session.epoch)
  const place = useScanSession(useShallow(({ index }) => findSeries(index, seriesUID)))
  const isAwaited = useScanSession(isBusy) && isActive && seriesUID === null
  if (isAwaited) return <Loading />
  if (!place) return <CellMessage>{t('layout.emptyCell')}</CellMessage>
  const { seriesInstanceUID, kind } = place.series
  return (
    <ViewerErrorBoundary key={`${epoch} ${seriesInstanceUID}`} seriesUID={seriesInstanceUID}>
      {kind ? <NonImagePane kind={kind} series={place.series} isActive={isActive} /> : <ImageCell slot={slot} isActive={isActive} place={place} />}
    </ViewerErrorBoundary>
  )
}

function Loading() {
  const { t } = useTranslation()
  return <CellMessage role="status">{t('viewer.loading')}</CellMessage>
}

function ImageCell({ slot, isActive, place }: CellProps & { readonly place: ListedSeries }) {
  const { t } = useTranslation('viewer')
  const { study, series } = place
  const { seriesInstanceUID, instances, modality } = series
  const layoutPreset = useViewportSlots((slots) => slots.layoutPreset)
  const activeSlot = useViewportSlots((slots) => slots.activeSlot)
  const opticalExclusive = useScanSession(({ scanSource }) => scanSource === 'cd')
  const preferences = useOverlayPreferences()
  const exportLocked = useIsExporting()
  const callbacks = useMemo(() => cellCallbacks(slot, seriesInstanceUID, modality), [slot, seriesInstanceUID, modality])
  const keyImageSliceIndexes = useKeyImages()(study).slicesBySeries.get(seriesInstanceUID)
  const measured = useMeasuredSeries(place)
  const eligibility = checkVolumeMeasureEligibility(series)
  const whyBlocked = eligibility.ok ? undefined : t(`mpr.errors.${eligibility.code}`)
  return (
    <DicomViewport
      ref={(handle) => {
        viewportHandles[slot] = handle
        return () => {
          viewportHandles[slot] = null
        }
      }}
      slot={slot}
      viewportId={viewportIdForSlot(slot)}
      isActive={isActive}
      seriesInstanceUID={seriesInstanceUID}
      studyInstanceUID={study.studyInstanceUID}
      instances={instances}
      patient={patientTexts(place)}
      overlays={{ exportLocked, ...preferences, keyImageSliceIndexes }}
      coordination={{ layoutPreset, activeViewportId: viewportIdForSlot(activeSlot) }}
      callbacks={callbacks}
      opticalExclusive={opticalExclusive}
      phase={phaseOf(place)}
      {...(measured && { renderTopLeftControl: (cell) => <VolumeMeasureCellControl cell={cell} series={measured} whyBlocked={whyBlocked} /> })}
    />
  )
}

/** The same until its images change; nothing where no lesions are measured. */
function useMeasuredSeries({ study: { studyInstanceUID }, series }: ListedSeries) {
  return useMemo(() => {
    const { seriesInstanceUID, seriesDescription = '', modality = '', instances } = series
    if (!VOLUME_MEASURE_ENABLED || !isVolumeMeasureModality(series)) return undefined
    return { studyInstanceUID, seriesInstanceUID, seriesDescription, modality: modality.toUpperCase(), instances: withOwnUids(instances) }
  }, [studyInstanceUID, series])
}

function cellCallbacks(slot: number, seriesUID: string, modality: string | undefined): StackViewportCallbacks {
  return {
    onViewerReady() {
      scanSessionApi.noteFirstImage()
      noteCellReady(seriesUID)
    },
    onSeriesIssues: (reasonCounts) => reportUsage({ type: 'openIssues', reasonCounts, ...(modality && { modality }) }),
    onSliceChange(sliceIndex) {
      // An export goes through one cell's slices; the others stay.
      if (!isExporting()) noteSlice(slot, sliceIndex)
    },
    onPatientCursorChange: (point) => pickPoint(slot, point),
    onStackLoadProgress: (progress) => noteCellProgress(seriesUID, progress),
    onCopyFeedback: (outcome) => noteCopied(outcome === 'success'),
    onPhaseChange: (phaseIndex) => assignPhaseToSlot(slot, phaseIndex),
  }
}

function patientTexts({ patient, study, series }: ListedSeries): PatientTexts {
  const { patientName, patientId } = patient
  const { studyDate, studyDescription } = study
  const { seriesNumber, seriesDescription, modality, instances } = series
  const { patientBirthDate, patientSex, studyTime, accessionNumber, institutionName } = instances[0] ?? {}
  return {
    patientName, patientId, patientBirthDate, patientSex, studyDate, studyTime, studyDescription, accessionNumber, institutionName,
    seriesNumber, seriesDescription, modality,
  }
}

function phaseOf({ study, series }: ListedSeries): StackViewportProps['phase'] {
  const siblings = phaseSiblingsInStudy(study.series, series.seriesInstanceUID)
  const own = siblings.find(({ seriesInstanceUID }) => seriesInstanceUID === series.seriesInstanceUID)
  return own ? { phaseIndex: own.phaseIndex, phaseCount: own.phaseCount, availableCount: siblings.length } : null
}

import type { TFunction } from 'i18next'
import type { AdvancedViewerSession } from '#shared/windows/window-records.ts'
import { formatPersonName } from '#shared/dicom/person-name.ts'
import { isolated } from '../../ui/index.ts'
import { buildViewportOverlayLines, displaySeriesLabel, patientTextsOf, studyDateAmong, type ListedSeries } from '../../viewer/index.ts'

/**
 * Whose images another window shows, while the study list of this one may name somebody else. The patient is named only where the user
 * wants that on images.
 */
export function windowLabels(listed: ListedSeries, showsPatient: boolean, t: TFunction<'viewer'>): NonNullable<AdvancedViewerSession['labels']> {
  const { patient, study, series } = listed
  const texts = patientTextsOf(listed)
  const { phase } = texts
  const title = [
    showsPatient && (formatPersonName(patient.patientName) || patient.patientId),
    studyDateAmong(patient, study, series),
    displaySeriesLabel(series, series.modality),
    phase && t('phase.label', { n: phase.phaseIndex, total: phase.phaseCount }),
  ]
  const lines = buildViewportOverlayLines({ ...texts, sliceIndex: 1, sliceTotal: 1 }, { anonymize: false, includePatientOnImage: showsPatient }, t)
  return {
    title: title.filter((part) => typeof part === 'string' && part !== '').map((part) => isolated(part as string)).join(' · '),
    // The first line names patient and series already.
    onImage: [...lines.banner, ...lines.patient.filter((line) => !lines.banner.some((first) => first.includes(line)))],
  }
}

import type { TFunction } from 'i18next'
import type { AdvancedViewerSession } from '#shared/windows/window-records.ts'
import { formatPersonName } from '#shared/dicom/person-name.ts'
import { isolated } from '../../ui/index.ts'
import { buildViewportOverlayLines, displaySeriesLabel, patientTextsOf, studyDateAmong, whoseImage, type ListedSeries } from '../../viewer/index.ts'

/** Tells the phase from the others of its series. */
function phaseText(listed: ListedSeries, t: TFunction<'viewer'>): string | undefined {
  const { phase } = patientTextsOf(listed)
  return phase && t('phase.label', { n: phase.phaseIndex, total: phase.phaseCount })
}

/** Tells a series from others that are open. */
export function seriesTitle(listed: ListedSeries, showsPatient: boolean, t: TFunction<'viewer'>): string {
  const { patient, study, series } = listed
  const parts = [
    showsPatient && (formatPersonName(patient.patientName) || patient.patientId),
    studyDateAmong(patient, study, series),
    displaySeriesLabel(series, series.modality),
    phaseText(listed, t),
  ]
  return parts.filter((part) => typeof part === 'string' && part !== '').map((part) => isolated(part as string)).join(' · ')
}

/**
 * Whose images another window shows, while the study list of this one may name somebody else: `active` is what that highlights. The patient
 * is named only where the user wants that on images.
 */
export function windowLabels(
  listed: ListedSeries, active: ListedSeries, showsPatient: boolean, t: TFunction<'viewer'>,
): NonNullable<AdvancedViewerSession['labels']> {
  const lines = buildViewportOverlayLines({ ...patientTextsOf(listed), sliceIndex: 1, sliceTotal: 1 }, { anonymize: false, includePatientOnImage: showsPatient }, t)
  const { isOtherPatient } = whoseImage(listed, active, false, showsPatient)
  return {
    title: seriesTitle(listed, showsPatient, t),
    phase: phaseText(listed, t),
    onImage: [
      ...(isOtherPatient ? [t('layout.otherPatient')] : []),
      ...lines.banner,
      // The first line names patient and series already.
      ...lines.patient.filter((line) => !lines.banner.some((first) => first.includes(line))),
    ],
  }
}

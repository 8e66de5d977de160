/** Writes the texts in the corners of an image, on screen and in exported pictures. */
import type { TFunction } from 'i18next'
import { formatPersonName } from '#shared/dicom/person-name.ts'
import { formatMeasured, formatNumber, isolated } from '../../ui/index.ts'
import { displaySeriesLabel } from './series-label.ts'
import type { SliceInfo } from '../state/slice-info.ts'
import type { PatientTexts } from '../state/listed-series.ts'

export type OverlayContext = PatientTexts &
  SliceInfo & {
    /** Slices count from 1. */
    readonly sliceIndex: number
    readonly sliceTotal: number
    readonly wl?: number
    readonly ww?: number
  }

export type OverlayLines = {
  readonly bannerLine?: string
  readonly topLeft: readonly string[]
  /** These lines tell who the patient is. */
  readonly topRightPhi: readonly string[]
  readonly topRight: readonly string[]
  readonly bottomLeft: readonly string[]
  readonly bottomRight: readonly string[]
}

type OverlayOptions = { readonly anonymize: boolean; readonly includePatientOnImage: boolean }

type Texts = TFunction<'viewer'>

export function buildViewportOverlayLines(
  context: OverlayContext,
  { anonymize, includePatientOnImage }: OverlayOptions,
  t: Texts,
): OverlayLines {
  const { sliceIndex: index, sliceTotal: total, seriesNumber, wl, ww } = context
  const bottom = {
    bottomLeft: wl === undefined && ww === undefined ? [] : [t('overlays.wlWw', { wl: windowText(wl), ww: windowText(ww) })],
    bottomRight: technicalLines(context, t),
  }
  if (!includePatientOnImage || anonymize) {
    return { topLeft: [], topRightPhi: [], topRight: seriesAndSlice(context, anonymize, t), ...bottom }
  }
  return {
    bannerLine: banner(context),
    topLeft: present(
      t('overlays.imageIndex', { index, total }),
      seriesNumber !== undefined && t('overlays.seriesIndex', { number: seriesNumber }),
      phaseLine(context, t),
    ),
    topRightPhi: patientBlock(context),
    topRight: [],
    ...bottom,
  }
}

const windowText = (value: number | undefined) => (value === undefined ? '—' : formatNumber(value))

/** Undefined where the file says neither the modality nor the series. */
export function seriesLine(patient: PatientTexts, t: Texts): string | undefined {
  const { modality } = patient
  const series = displaySeriesLabel(patient)
  return (modality && series ? t('overlays.modalitySeries', { modality, series }) : modality || series) || undefined
}

function seriesAndSlice(context: OverlayContext, anonymize: boolean, t: Texts): readonly string[] {
  const { sliceIndex: index, sliceTotal: total } = context
  const thick = anonymize || context.sliceThickness === undefined ? '' : formatMeasured(context.sliceThickness)
  return present(
    anonymize ? context.modality : seriesLine(context, t),
    t('overlays.slice', { index, total }) + (thick ? t('overlays.sliceThickness', { thick }) : ''),
    phaseLine(context, t),
  )
}

const phaseLine = ({ phase }: OverlayContext, t: Texts) => phase && t('phase.label', { n: phase.phaseIndex, total: phase.phaseCount })

function technicalLines(context: OverlayContext, t: Texts): readonly string[] {
  const { columns, rows, pixelSpacing, calibrated, ultrasoundUncalibrated } = context
  if (!columns || !rows) return []
  const { spacing = pixelSpacing, mark = '' } = calibrated ?? {}
  const [y, x] = spacing?.map((mm) => formatMeasured(mm)) ?? []
  return present(
    t('overlays.matrix', { cols: columns, rows }),
    x && y ? `${t('overlays.pixelSpacing', { x, y })} ${mark}`.trimEnd() : ultrasoundUncalibrated && t('overlays.ultrasoundUncalibrated'),
  )
}

function banner(context: OverlayContext): string | undefined {
  const date = formatDicomDate(context.studyDate)
  const parts = present(
    formatPersonName(context.patientName),
    date && present(date, formatDicomTime(context.studyTime)).join(' '),
    displaySeriesLabel(context),
  )
  return parts.map(isolated).join(' - ') || undefined
}

function patientBlock(context: OverlayContext): readonly string[] {
  return present(
    formatPersonName(context.patientName),
    context.patientId,
    present(formatDicomDate(context.patientBirthDate), context.patientSex?.trim()).join(' '),
    context.institutionName,
    context.accessionNumber,
    context.studyDescription,
    displaySeriesLabel(context),
  ).map(isolated)
}

function present(...texts: readonly (string | false | undefined)[]): readonly string[] {
  return texts.filter((text): text is string => Boolean(text))
}

/** DICOM writes dates like 20240305. A text in another form is answered as it is. */
export function formatDicomDate(text: string | undefined): string | undefined {
  return text?.trim().replace(/^(\d{4})(\d\d)(\d\d)$/, '$3/$2/$1') || undefined
}

function formatDicomTime(text: string | undefined): string | undefined {
  const [, hours, minutes, seconds] = /^(\d\d)(\d\d)(\d\d)/.exec(text?.replace(/\D/g, '') ?? '') ?? []
  return hours && `${hours}:${minutes}:${seconds}`
}

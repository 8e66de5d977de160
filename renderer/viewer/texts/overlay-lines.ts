/** Writes the texts in the corners of an image, on screen and in exported pictures. */
import type { TFunction } from 'i18next'
import { formatDicomDate, formatDicomTime } from '#shared/dicom/date-text.ts'
import { formatPersonName } from '#shared/dicom/person-name.ts'
import { isUltrasound } from '#shared/images/modality.ts'
import type { Plane } from '../../imaging/index.ts'
import { formatMeasured, formatNumber, isolated } from '../../ui/index.ts'
import { displaySeriesLabel } from './series-label.ts'
import type { SliceInfo } from '../state/slice-info.ts'
import type { PatientTexts } from '../state/listed-series.ts'

export type OverlayContext = PatientTexts &
  SliceInfo & {
    /** Slices count from 1. */
    readonly sliceIndex: number
    readonly sliceTotal: number
    /** The plane that was rebuilt from the series. Its slices are numbered otherwise than the images. */
    readonly plane?: Plane
    readonly wl?: number
    readonly ww?: number
  }

/** Each text in the corners, and where it stands. Those of one corner stand below each other in this order, on screen and in pictures. */
const CORNERS = {
  banner: 'topLeft',
  numbers: 'topLeft',
  patient: 'topRight',
  series: 'topRight',
  slice: 'topRight',
  phase: 'topRight',
  window: 'bottomLeft',
  technical: 'bottomRight',
} as const

export type OverlayText = keyof typeof CORNERS

export const textsIn = (corner: (typeof CORNERS)[OverlayText]) => (Object.keys(CORNERS) as OverlayText[]).filter((text) => CORNERS[text] === corner)

/** The lines of each text. Without any, the text takes no room. */
export type OverlayLines = Readonly<Record<OverlayText, readonly string[]>>

const NO_LINES: OverlayLines = { banner: [], numbers: [], patient: [], series: [], slice: [], phase: [], window: [], technical: [] }

type OverlayOptions = { readonly anonymize: boolean; readonly includePatientOnImage: boolean }

type Texts = TFunction<'viewer'>

export function buildViewportOverlayLines(
  context: OverlayContext,
  { anonymize, includePatientOnImage }: OverlayOptions,
  t: Texts,
): OverlayLines {
  const { sliceIndex: index, sliceTotal: total, seriesNumber } = context
  const namesPatient = includePatientOnImage && !anonymize
  const phase = phaseLine(context, t)
  // The machine has written the rest on the image itself, and the line above a cell has what changes.
  if (isUltrasound(context.modality)) return namesPatient ? { ...NO_LINES, patient: patientBlock(context, studyMoment(context)) } : NO_LINES
  return {
    banner: namesPatient ? present(banner(context)) : [],
    numbers: namesPatient
      ? present(planeLine(context, t) ?? t('overlays.imageIndex', { index, total }), seriesNumber !== undefined && t('overlays.seriesIndex', { number: seriesNumber }), phase)
      : [],
    patient: namesPatient ? patientBlock(context) : [],
    series: namesPatient ? [] : present(anonymize ? context.modality : seriesLine(context, t)),
    slice: namesPatient ? [] : [planeLine(context, t) ?? sliceLine(context, anonymize, t)],
    phase: namesPatient ? [] : present(phase),
    window: windowLine(context, t),
    technical: technicalLines(context, t),
  }
}

export const windowLine = ({ wl, ww }: Pick<OverlayContext, 'wl' | 'ww'>, t: Texts): readonly string[] =>
  wl === undefined && ww === undefined ? [] : [t('overlays.wlWw', { wl: windowText(wl), ww: windowText(ww) })]

const windowText = (value: number | undefined) => (value === undefined ? '—' : formatNumber(value))

/** Undefined where the file says neither the modality nor the series. */
function seriesLine(patient: PatientTexts, t: Texts): string | undefined {
  const { modality } = patient
  const series = displaySeriesLabel(patient)
  return (modality && series ? t('overlays.modalitySeries', { modality, series }) : modality || series) || undefined
}

const planeLine = ({ plane, sliceIndex: index, sliceTotal: total }: OverlayContext, t: Texts) =>
  plane && t('overlays.planeIndex', { plane: t(`mpr.planes.${plane}`), index, total })

function sliceLine({ sliceIndex: index, sliceTotal: total, sliceThickness }: OverlayContext, anonymize: boolean, t: Texts): string {
  const thick = anonymize || sliceThickness === undefined ? '' : formatMeasured(sliceThickness)
  return t('overlays.slice', { index, total }) + (thick ? t('overlays.sliceThickness', { thick }) : '')
}

const phaseLine = ({ phase }: OverlayContext, t: Texts) => phase && t('phase.label', { n: phase.phaseIndex, total: phase.phaseCount })

function technicalLines(context: OverlayContext, t: Texts): readonly string[] {
  const { columns, rows, pixelSpacing, calibrated } = context
  if (!columns || !rows) return []
  const { spacing = pixelSpacing, mark = '' } = calibrated ?? {}
  const [y, x] = spacing?.map((mm) => formatMeasured(mm)) ?? []
  return present(
    t('overlays.matrix', { cols: columns, rows }),
    x && y && `${t('overlays.pixelSpacing', { x, y })} ${mark}`.trimEnd(),
  )
}

function studyMoment({ studyDate, studyTime }: PatientTexts): string | undefined {
  const date = formatDicomDate(studyDate)
  return date && present(date, formatDicomTime(studyTime, 'second')).join(' ')
}

function banner(context: OverlayContext): string | undefined {
  const parts = present(formatPersonName(context.patientName), studyMoment(context), displaySeriesLabel(context))
  return parts.map(isolated).join(' - ') || undefined
}

function patientBlock(context: OverlayContext, moment?: string): readonly string[] {
  return present(
    formatPersonName(context.patientName),
    context.patientId,
    present(formatDicomDate(context.patientBirthDate), context.patientSex?.trim()).join(' '),
    moment,
    context.institutionName,
    context.accessionNumber,
    context.studyDescription,
    displaySeriesLabel(context),
  ).map(isolated)
}

function present(...texts: readonly (string | false | undefined)[]): readonly string[] {
  return texts.filter((text): text is string => Boolean(text))
}

/** Writes the figures beside a measurement. They are written anew each time that it is drawn, so that they follow every change. */
import { degreesBetween } from '#shared/geometry/angles.ts'
import { distanceBetween, minus, pathLength, type Vector3 } from '#shared/geometry/vectors.ts'
import { areaOf, imageOfTarget, placesInPatient, pointFigures, RAW, regionFigures, type Annotation, type RegionStatistics } from '../../imaging/index.ts'
import { formatNumber, i18n } from '../../ui/index.ts'
import { calibrated, toMeasureCalibrated } from '../calibration/calibrations.ts'
import { decimalsFor, measuredNumber, pixelValue } from './measured-number.ts'
import { formatReadout } from './pixel-readout-text.ts'

type Data = Annotation['data']
/** The toolkit's name for the image or the volume that a drawing lies on. Some tools hand it over in a list of one. */
type Target = string | readonly string[]
export type Lines = (data: Data, target: Target) => readonly string[]

const placesOf = ({ handles }: Data, target: Target) => placesInPatient(String(target), (handles?.points ?? []) as readonly Vector3[])

/**
 * Takes the two ends of each line, one line after the other. Answers their lengths, the shortest first. While a drawing is a
 * single point, the toolkit does not know where its second line lies, and that line has no text.
 */
function lengthTexts(ends: readonly Vector3[], target: string): readonly string[] {
  const { points, unit } = toMeasureCalibrated(imageOfTarget(target), ends)
  const lengths = points.flatMap((point, index) => (index % 2 === 1 ? distanceBetween(points[index - 1]!, point) : []))
  return lengths.filter(Number.isFinite).toSorted((one, other) => one - other).map((length) => `${measuredNumber(length)} ${unit}`)
}

const degreesText = (degrees: number) => (Number.isNaN(degrees) ? 'NaN' : `${measuredNumber(degrees)} °`)

export const lengthLines: Lines = (data, target) => lengthTexts(placesOf(data, target), String(target))

export const bidirectionalLines: Lines = (data, target) => {
  const [width, length] = lengthTexts(placesOf(data, target), String(target))
  return width && length ? [`L: ${length}`, `W: ${width}`] : []
}

export const angleLines: Lines = (data, target) => {
  const [a, apex, b] = placesOf(data, target)
  return a && apex && b ? [degreesText(degreesBetween(minus(a, apex), minus(b, apex)))] : []
}

/** The acute angle between two lines, in whichever direction each was drawn. */
export const cobbLines: Lines = (data, target) => {
  const [a, b, c, d] = placesOf(data, target)
  if (!a || !b || !c || !d) return []
  const degrees = degreesBetween(minus(b, a), minus(d, c))
  return [degreesText(Math.min(degrees, 180 - degrees))]
}

const disclaimer = (unit: string) => (unit === RAW ? [i18n.t('viewer:roiStats.notHuDisclaimer')] : [])

export const probeLines: Lines = (data) => {
  const figures = pointFigures(data)
  return figures ? [formatReadout(figures, i18n.language), ...(figures.value === undefined ? [] : disclaimer(figures.unit))] : []
}

export const regionLines: Lines = (data, target) => {
  const { contour } = data
  if (contour && !contour.closed) return openContourLines(contour.polyline ?? [], String(target))
  const figures = regionFigures(data)
  return figures ? regionTexts(figures) : []
}

export function regionTexts({ mean, stdDev, min, max, isInColour, outline, imageId, modalityUnit: unit }: RegionStatistics): readonly string[] {
  const { points, unit: lengthUnit } = calibrated(imageId, outline)
  const area = areaOf(points)
  const value = (value: number, isMean = false) => (Number.isFinite(value) ? pixelValue(value, unit, { isMean }) : '—')
  const withUnit = (text: string) => (unit && unit !== RAW ? `${text} ${unit}` : text)
  const areaText = `${i18n.t('viewer:roiStats.area')}: ${Number.isFinite(area) ? formatNumber(area, { decimals: decimalsFor(area) }) : '—'} ${lengthUnit.replace(/^[a-z]+/, '$&²')}`
  if (isInColour) return [areaText]
  return [
    `${i18n.t('viewer:roiStats.mean')}: ${withUnit(value(mean, true))}`,
    areaText,
    `${i18n.t('viewer:roiStats.stdDev')}: ${withUnit(value(stdDev, true))}`,
    `${i18n.t('viewer:roiStats.min')}/${i18n.t('viewer:roiStats.max')}: ${withUnit(`${value(min)} / ${value(max)}`)}`,
    ...disclaimer(unit),
  ]
}

/** A line drawn by hand that was not closed encloses no area. Only its length is measured, once it is finished. */
function openContourLines(line: readonly Vector3[], target: string): readonly string[] {
  if (line.length === 0) return []
  const { points, unit } = toMeasureCalibrated(imageOfTarget(target), placesInPatient(target, line))
  const length = pathLength(points)
  return [`${formatNumber(length, { decimals: decimalsFor(length) })} ${unit}`]
}

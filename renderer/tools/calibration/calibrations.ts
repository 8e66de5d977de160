/**
 * Some files do not say how large a pixel is, or only how large it is on the detector. The user can then draw a line on something
 * whose length he knows, and all lengths and areas follow from that: on CT and MR those of all slices of the series that are as large, elsewhere
 * those of the same file. This holds as long as the source is open and is never stored.
 */
import { createStore } from 'zustand/vanilla'
import { distanceBetween, scaled, type Vector3 } from '#shared/geometry/vectors.ts'
import {
  redrawAnnotations, removeAnnotations, sameScale, toMeasure, type Annotation, type ImageId, type ToMeasure, type ToolkitToolName,
  type UltrasoundScale,
} from '../../imaging/index.ts'

/** A row of the study list. */
export type CalibratedSeries = {
  readonly seriesUID: string
  /** A scan may still add images to it. */
  readonly holds: (imageId: ImageId) => boolean
}

type Calibration = {
  readonly series: CalibratedSeries
  /** As `ToMeasure` says it of the images for which the calibration holds. */
  readonly scaledAs: string
  /** What the lengths are multiplied by that would stand there without the calibration. */
  readonly factor: number
  /** An ultrasound image may show regions in different scales. This is the scale of the region in which the line was drawn. */
  readonly scale?: UltrasoundScale
}

/** The line that the user has drawn to calibrate a series. */
type Line = Omit<Calibration, 'factor'> & { readonly length: number; readonly unit: string }

type Calibrations = {
  readonly known: readonly Calibration[]
  /** The series that the next line drawn on it will calibrate. */
  readonly awaited?: CalibratedSeries
  /** Set while the user is asked for the line's true length. */
  readonly line?: Line
}

const NONE: Calibrations = { known: [] }

export const calibrations = createStore(() => NONE)

const set = (next: Calibrations) => calibrations.setState(next, true)

const calibrationOf = (imageId: ImageId): Calibration | undefined =>
  calibrations.getState().known.find(({ series, scaledAs }) => series.holds(imageId) && toMeasure(imageId, []).toCalibrate?.scaledAs === scaledAs)

export const isCalibrated = (imageId: ImageId): boolean => calibrationOf(imageId) !== undefined

/** Whether the next line that is drawn on the image will calibrate its series. */
export const isLineAwaited = (imageId: ImageId): boolean => calibrations.getState().awaited?.holds(imageId) === true

export const startCalibration = (series: CalibratedSeries): void => set({ known: calibrations.getState().known, awaited: series })

/** Ends the calibration that has been started. Series that were calibrated before stay so. */
export const cancelCalibration = (): void => set({ known: calibrations.getState().known })

export function finishCalibration(trueMm: number): void {
  const { known, line } = calibrations.getState()
  if (line) {
    const { series, scaledAs, scale, length } = line
    const others = known.filter((each) => each.series.seriesUID !== series.seriesUID || each.scaledAs !== scaledAs)
    set({ known: [...others, { series, scaledAs, scale, factor: trueMm / length }] })
  }
  redrawAnnotations()
}

/** Takes back what the user has said of this image, and of all others for which it holds. */
export function resetCalibration(imageId: ImageId): void {
  const own = calibrationOf(imageId)
  set({ known: calibrations.getState().known.filter((each) => each !== own) })
  redrawAnnotations()
}

export const forgetCalibrations = (): void => set(NONE)

/** Stands behind each length and area that rests on the user's calibration instead of the file. */
export const CALIBRATED = '†'

type Measured = Pick<ToMeasure, 'points' | 'unit'>

/**
 * Uses the user's calibration of the series where there is one. What the user has measured in one region of an ultrasound image does
 * not hold in a region that states another scale.
 */
export function calibrated(imageId: ImageId, measured: ToMeasure): Measured {
  const known = measured.toCalibrate && calibrationOf(imageId)
  if (!known || !measured.toCalibrate) return measured
  const { points, region } = measured.toCalibrate
  if (region && !(known.scale && sameScale(known.scale, region.scale))) return { points: region.points, unit: 'mm' }
  return { points: points.map((point) => scaled(point, known.factor)), unit: `mm ${CALIBRATED}` }
}

export const toMeasureCalibrated = (imageId: ImageId, drawn: readonly Vector3[]): Measured => calibrated(imageId, toMeasure(imageId, drawn))

/** What all lengths on the image are multiplied by. Undefined where the user has said nothing that holds for the whole image. */
export function calibrationFactor(imageId: ImageId): number | undefined {
  const { toCalibrate } = toMeasure(imageId, [])
  return toCalibrate && !toCalibrate.region ? calibrationOf(imageId)?.factor : undefined
}

const LINE: ToolkitToolName = 'Length'

/** If this new drawing is the line that a calibration waits for, takes it off the image and answers true. */
export function takeCalibrationLine(annotation: Annotation): boolean {
  const { metadata, data } = annotation
  const { known, awaited } = calibrations.getState()
  const imageId = metadata?.referencedImageId ?? ''
  if (!awaited || !isLineAwaited(imageId) || metadata?.toolName !== LINE) return false
  const { unit, toCalibrate } = toMeasure(imageId, data.handles?.points ?? [])
  const { points: [from, to] = [], region } = toCalibrate ?? {}
  const length = from && to ? distanceBetween(from, to) : 0
  if (!toCalibrate || !(length > 0)) return false
  removeAnnotations([annotation])
  redrawAnnotations()
  set({ known, line: { series: awaited, scaledAs: toCalibrate.scaledAs, scale: region?.scale, length, unit } })
  return true
}

/**
 * Some files do not say how large a pixel is. The user can then draw a line on something whose length he knows, and all
 * lengths in the series follow from that. This holds as long as the source is open and is never stored.
 */
import { createStore } from 'zustand/vanilla'
import { distanceBetween, scaled, type Vector3 } from '#shared/geometry/vectors.ts'
import {
  redrawAnnotations, removeAnnotations, sameScale, seriesOfImage, toMeasure, type Annotation, type ImageId, type ToMeasure,
  type ToolkitToolName, type UltrasoundScale,
} from '../../imaging/index.ts'

type Calibration = {
  readonly mmPerPixel: number
  /** An ultrasound image may show regions in different scales. This is the scale of the region in which the line was drawn. */
  readonly scale?: UltrasoundScale
}

/** The line that the user has drawn to calibrate a series, with its length in pixels. */
type Line = { readonly series: string; readonly length: number; readonly scale?: UltrasoundScale }

type Calibrations = {
  /** By `seriesOfImage`. The phases of a series share it, and their pixels are of one size. */
  readonly bySeries: ReadonlyMap<string, Calibration>
  /** The series that the next line drawn on it will calibrate. */
  readonly awaited?: string
  /** Set while the user is asked for the line's true length. */
  readonly line?: Line
}

const NONE: Calibrations = { bySeries: new Map() }

export const calibrations = createStore(() => NONE)

const set = (next: Calibrations) => calibrations.setState(next, true)

export const isCalibrated = (imageId: ImageId): boolean => calibrations.getState().bySeries.has(seriesOfImage(imageId) ?? '')

export const startCalibration = (series: string): void => set({ bySeries: calibrations.getState().bySeries, awaited: series })

/** Ends the calibration that has been started. Series that were calibrated before stay so. */
export const cancelCalibration = (): void => set({ bySeries: calibrations.getState().bySeries })

export function finishCalibration(trueMm: number): void {
  const { bySeries, line } = calibrations.getState()
  if (line) set({ bySeries: new Map(bySeries).set(line.series, { mmPerPixel: trueMm / line.length, scale: line.scale }) })
  redrawAnnotations()
}

export function resetCalibration(series: string): void {
  const { bySeries } = calibrations.getState()
  set({ bySeries: new Map([...bySeries].filter(([each]) => each !== series)) })
  redrawAnnotations()
}

export const forgetCalibrations = (): void => set(NONE)

/** Stands behind each length that rests on the user's calibration instead of the file. */
const CALIBRATED = '†'

/**
 * Like `toMeasure`, but uses the user's calibration of the series where the file does not say how large a pixel is. What the
 * user has measured in one region of an ultrasound image does not hold in a region that states another scale.
 */
export function toMeasureCalibrated(imageId: ImageId, drawn: readonly Vector3[]): Pick<ToMeasure, 'points' | 'unit'> {
  const measured = toMeasure(imageId, drawn)
  const known = calibrations.getState().bySeries.get(seriesOfImage(imageId) ?? '')
  if (!known || !measured.toCalibrate) return measured
  const { points, region } = measured.toCalibrate
  if (region && !(known.scale && sameScale(known.scale, region.scale))) return { points: region.points, unit: 'mm' }
  return { points: points.map((point) => scaled(point, known.mmPerPixel)), unit: `mm ${CALIBRATED}` }
}

const LINE: ToolkitToolName = 'Length'

/** If this new drawing is the line that a calibration waits for, takes it off the image and answers true. */
export function takeCalibrationLine(annotation: Annotation): boolean {
  const { metadata, data } = annotation
  const { bySeries, awaited } = calibrations.getState()
  const imageId = metadata?.referencedImageId ?? ''
  if (!awaited || seriesOfImage(imageId) !== awaited || metadata?.toolName !== LINE) return false
  const { points: [from, to] = [], region } = toMeasure(imageId, data.handles?.points ?? []).toCalibrate ?? {}
  const length = from && to ? distanceBetween(from, to) : 0
  if (!(length > 0)) return false
  removeAnnotations([annotation])
  redrawAnnotations()
  set({ bySeries, line: { series: awaited, length, scale: region?.scale } })
  return true
}

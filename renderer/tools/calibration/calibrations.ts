/**
 * What the user has told of series whose files do not say how large their pixels are. It lasts as long as the source
 * is open and is never stored.
 */
import { createStore } from 'zustand/vanilla'
import { distanceBetween, scaled, type Vector3 } from '#shared/geometry/vectors.ts'
import {
  redrawAnnotations, removeAnnotations, sameScale, seriesOfImage, toMeasure, type Annotation, type ImageId, type ToMeasure,
  type ToolkitToolName, type UltrasoundScale,
} from '../../imaging/index.ts'

type Calibration = {
  readonly mmPerPixel: number
  /** Of the ultrasound region that the line was drawn in, if the image has others of another scale. */
  readonly scale?: UltrasoundScale
}

type Line = { readonly series: string; readonly length: number; readonly scale?: UltrasoundScale }

/** Series go by their UID, which all phases share: they have one kind of pixel. */
type Calibrations = {
  readonly bySeries: ReadonlyMap<string, Calibration>
  /** The next line drawn on this series is the one to calibrate with. */
  readonly awaited?: string
  /** It waits for its true length. */
  readonly line?: Line
}

const NONE: Calibrations = { bySeries: new Map() }

export const calibrations = createStore(() => NONE)

const set = (next: Calibrations) => calibrations.setState(next, true)

export const startCalibration = (series: string): void => set({ bySeries: calibrations.getState().bySeries, awaited: series })

/** Leaves what has been calibrated as it is. */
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

/** Marks what rests on the user's own calibration, not on the file. */
const CALIBRATED = '†'

/**
 * What a drawing is to be measured with, once the user has calibrated its series too. What was told of one region of an
 * ultrasound image does not hold in a region that states another scale.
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

/** Takes a new drawing away if it is the line that was waited for, and answers whether it was. */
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

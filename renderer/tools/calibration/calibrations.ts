/**
 * What the user has told of series whose files do not say how large their pixels are. It lasts as long as the source
 * is open and is never stored.
 */
import { createStore } from 'zustand/vanilla'
import { distanceBetween } from '#shared/geometry/vectors.ts'
import {
  redrawAnnotations, removeAnnotations, seriesOfImage, toMeasure, type Annotation, type ToolkitToolName,
} from '../../imaging/index.ts'

/** Series go by their UID, which all phases share: they have one kind of pixel. */
type Calibrations = {
  readonly mmPerPixel: ReadonlyMap<string, number>
  /** The next line drawn on this series is the one to calibrate with. */
  readonly awaited?: string
  /** It waits for its true length. */
  readonly line?: { readonly series: string; readonly length: number }
}

const NONE: Calibrations = { mmPerPixel: new Map() }

export const calibrations = createStore(() => NONE)

const set = (next: Calibrations) => calibrations.setState(next, true)

export const startCalibration = (series: string): void => set({ mmPerPixel: calibrations.getState().mmPerPixel, awaited: series })

/** Leaves what has been calibrated as it is. */
export const cancelCalibration = (): void => set({ mmPerPixel: calibrations.getState().mmPerPixel })

export function finishCalibration(trueMm: number): void {
  const { mmPerPixel, line } = calibrations.getState()
  if (line) set({ mmPerPixel: new Map(mmPerPixel).set(line.series, trueMm / line.length) })
  redrawAnnotations()
}

export function resetCalibration(series: string): void {
  const { mmPerPixel } = calibrations.getState()
  set({ mmPerPixel: new Map([...mmPerPixel].filter(([each]) => each !== series)) })
  redrawAnnotations()
}

export const forgetCalibrations = (): void => set(NONE)

/** Nothing while the series is not calibrated. */
export function calibratedMm(series: string | undefined, pixels: number): number | undefined {
  const mmPerPixel = calibrations.getState().mmPerPixel.get(series ?? '')
  return mmPerPixel && pixels * mmPerPixel
}

const LINE: ToolkitToolName = 'Length'

/** Takes a new drawing away if it is the line that was waited for, and answers whether it was. */
export function takeCalibrationLine(annotation: Annotation): boolean {
  const { metadata, data } = annotation
  const { mmPerPixel, awaited } = calibrations.getState()
  const imageId = metadata?.referencedImageId ?? ''
  if (!awaited || seriesOfImage(imageId) !== awaited || metadata?.toolName !== LINE) return false
  const { points: [from, to], takesCalibration } = toMeasure(imageId, data.handles?.points ?? [])
  const length = from && to ? distanceBetween(from, to) : 0
  if (!(length > 0) || !takesCalibration) return false
  removeAnnotations([annotation])
  redrawAnnotations()
  set({ mmPerPixel, line: { series: awaited, length } })
  return true
}

/**
 * What a drawing has beneath it. This is read when the drawing is drawn on screen, and again as soon as it has other points
 * or its plane shows another thickness. The toolkit's own note that a drawing was changed is lost when it draws meanwhile.
 */
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { isColour } from '../headers/pixel-values.ts'
import { valueUnitOf } from '../headers/value-unit.ts'
import { outlineOf, pointsOf } from '../measure/outline.ts'
import { regionStatistics, type RegionStatistics } from '../measure/region-statistics.ts'
import { regionWithin, type Region } from '../measure/region-values.ts'
import type { Slab } from '../measure/slab.ts'
import { voxelGridOf } from '../measure/voxel-grid.ts'
import { allAnnotations, redrawAnnotations, slabBehind, voxelsBeneath, type Annotation } from './annotations.ts'
import { isHandBusy } from './presses.ts'

type Data = Annotation['data']

/** The toolkit's tools hand over the data of a drawing alone when they ask for the text beside it. */
const drawingOf = (data: Data) => allAnnotations().find((annotation) => annotation.data === data)

/**
 * The region that a drawing encloses. Answers undefined for a drawing that encloses nothing, and while the image or
 * volume beneath it is not in memory.
 */
export const regionOf = (annotation: Annotation, slab = slabBehind(annotation)): Region | undefined =>
  regionWithin(outlineOf(annotation.metadata?.toolName, annotation.data), voxelsBeneath(annotation), slab)

type Measured = {
  readonly points: readonly Vector3[]
  readonly slab: Slab | undefined
  /** If further images are found, another volume takes the place of the one beneath. */
  readonly voxels: string | undefined
  readonly figures: RegionStatistics
  /** Until then the region is not measured anew, so that the hand that drags it is not held up. */
  readonly restUntil: number
}

/** Measuring takes at most this share of the time. */
const MOST_OF_TIME = 1 / 3

const measured = new WeakMap<Data, Measured>()

const isSamePlace = (a: Vector3, b: Vector3 | undefined) => b !== undefined && a[0] === b[0] && a[1] === b[1] && a[2] === b[2]

const isStill = ({ points, slab }: Measured, now: readonly Vector3[], slabNow: Slab | undefined) =>
  points.length === now.length && points.every((point, index) => isSamePlace(point, now[index])) &&
  slab?.shows === slabNow?.shows && slab?.thicknessMm === slabNow?.thicknessMm

let isRedrawDue = false

function redrawAfter(ms: number): void {
  if (isRedrawDue) return
  isRedrawDue = true
  setTimeout(() => {
    isRedrawDue = false
    redrawAnnotations()
  }, ms)
}

/** The figures of a region, by the data of its drawing. */
export function regionFigures(data: Data): RegionStatistics | undefined {
  const annotation = drawingOf(data)
  if (!annotation) return undefined
  const [points, slab, before, start] = [pointsOf(data), slabBehind(annotation), measured.get(data), performance.now()]
  const voxels = voxelsBeneath(annotation)
  if (before && before.voxels === voxels && isStill(before, points, slab)) return before.figures
  // Once the hand has let go, a picture would keep figures that are not right yet.
  if (before && isHandBusy() && start < before.restUntil) {
    redrawAfter(before.restUntil - start)
    return before.figures
  }
  const region = regionOf(annotation, slab)
  if (!region) return undefined
  const figures = regionStatistics(region)
  const end = performance.now()
  // The toolkit moves the points themselves, so others must be remembered.
  measured.set(data, { points: points.map((point) => [...point]), slab, voxels, figures, restUntil: end + (end - start) / MOST_OF_TIME })
  return figures
}

/** A value, which a pixel with a colour has not, its unit, which may be empty, and the column and row where it lies. */
type PointFigures = { readonly value?: number; readonly unit: string; readonly x: number; readonly y: number }

/** The value beneath the only point of a drawing. Answers undefined beside the image. */
export function pointFigures(data: Data): PointFigures | undefined {
  const annotation = drawingOf(data)
  const grid = annotation && voxelGridOf(voxelsBeneath(annotation) ?? '')
  const [point] = pointsOf(data)
  if (!grid || !point) return undefined
  const voxel = grid.toVoxel(point).map(Math.round) as [number, number, number]
  if (voxel.some((index, axis) => !(index >= 0 && index < grid.size[axis]!))) return undefined
  const place = { unit: valueUnitOf(grid.imageId ?? ''), x: voxel[0], y: voxel[1] }
  if (grid.channelsAt && isColour(grid.channelsAt(...voxel))) return place
  const value = grid.valueAt(...voxel)
  return Number.isFinite(value) ? { value, ...place } : undefined
}

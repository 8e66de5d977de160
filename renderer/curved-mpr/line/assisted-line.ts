/** Centre lines that the program proposes. */
import { along, type Vector3 } from '#shared/geometry/vectors.ts'
import { pointAt, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { resamplePolyline } from './resample.ts'

const SAMPLES_PER_SEGMENT = 5
/**
 * A line with more points than this is not smoothed again. Each smoothing makes five points out of one, and after a few
 * presses the page would stand still.
 */
const SMOOTH_POINTS = 100
/** Between the points of a straight line, which is what two points give. */
const STRAIGHT_STEP_MM = 3
/** The share of the volume's height that the proposed line leaves free at the top and at the bottom. */
const STARTER_MARGIN = 0.15
const STARTER_SHARES = [0, 0.33, 0.66, 1]

/** A point on the smooth curve from `b` to `c`; `t` runs from 0 to 1. The neighbours `a` and `d` decide how the curve bends. */
function catmullRom(a: Vector3, b: Vector3, c: Vector3, d: Vector3, t: number): Vector3 {
  return along(
    [0, 0, 0],
    [(-t + 2 * t ** 2 - t ** 3) / 2, a],
    [(2 - 5 * t ** 2 + 3 * t ** 3) / 2, b],
    [(t + 4 * t ** 2 - 3 * t ** 3) / 2, c],
    [(-(t ** 2) + t ** 3) / 2, d],
  )
}

/** A smooth line that passes through each of the given points. */
export function splineThroughControlPoints(points: readonly Vector3[]): readonly Vector3[] {
  if (points.length < 2) return points
  if (points.length === 2) return resamplePolyline(points, STRAIGHT_STEP_MM)
  const at = (index: number) => points[Math.min(points.length - 1, Math.max(0, index))]!
  const curve = points.slice(0, -1).flatMap((_, index) =>
    Array.from({ length: SAMPLES_PER_SEGMENT }, (__, sample) =>
      catmullRom(at(index - 1), at(index), at(index + 1), at(index + 2), sample / SAMPLES_PER_SEGMENT),
    ),
  )
  return [...curve, points.at(-1)!]
}

/** The centres of the eight voxels at the corners of the volume. */
const cornersOf = (grid: VolumeGrid): readonly Vector3[] =>
  [0, grid.columns - 1].flatMap((column) =>
    [0, grid.rows - 1].flatMap((row) => [0, grid.slices - 1].map((slice) => pointAt(grid, [column, row, slice]))))

/** A line through the middle of the volume from the feet to the head, which is about where a spine runs. */
function buildSpineStarterCenterline(grid: VolumeGrid): readonly Vector3[] {
  const corners = cornersOf(grid)
  const [x, y, z] = ([0, 1, 2] as const).map((axis) => {
    const parts = corners.map((corner) => corner[axis])
    return [Math.min(...parts), Math.max(...parts)] as const
  }) as [readonly [number, number], readonly [number, number], readonly [number, number]]
  const margin = STARTER_MARGIN * (z[1] - z[0])
  return STARTER_SHARES.map((share) => [
    (x[0] + x[1]) / 2, (y[0] + y[1]) / 2, z[0] + margin + share * (z[1] - z[0] - 2 * margin),
  ])
}

/** Makes the user's line smooth. With fewer than two points there is no line yet, and a straight one is proposed. */
export function assistCenterlineFromSeeds(seeds: readonly Vector3[], grid: VolumeGrid): readonly Vector3[] {
  if (seeds.length < 2) return buildSpineStarterCenterline(grid)
  return seeds.length > SMOOTH_POINTS ? seeds : splineThroughControlPoints(seeds)
}

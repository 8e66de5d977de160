/** Centre lines that the program proposes. */
import { along, type Vector3 } from '#shared/geometry/vectors.ts'
import { pointAt, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { resamplePolyline } from './resample.ts'

const SAMPLES_PER_SEGMENT = 5
/** Such a line is as smooth as it gets. Each time it would have five times as many, until the page stood still. */
const SMOOTH_POINTS = 100
/** Of a line between two points, which has no curve to follow. */
const STRAIGHT_STEP_MM = 3
/** Of the volume's height, left out at its top and at its bottom. */
const STARTER_MARGIN = 0.15
const STARTER_PLACES = [0, 0.33, 0.66, 1]

/** On the smooth curve from `b` to `c`, at a share of the way. Its neighbours tell how it bends. */
function catmullRom(a: Vector3, b: Vector3, c: Vector3, d: Vector3, t: number): Vector3 {
  return along(
    [0, 0, 0],
    [(-t + 2 * t ** 2 - t ** 3) / 2, a],
    [(2 - 5 * t ** 2 + 3 * t ** 3) / 2, b],
    [(t + 4 * t ** 2 - 3 * t ** 3) / 2, c],
    [(-(t ** 2) + t ** 3) / 2, d],
  )
}

/** Passes through every one of them. */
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

/** The corners of the volume, first and last along each of its own axes. */
const cornersOf = (grid: VolumeGrid): readonly Vector3[] =>
  [0, grid.columns - 1].flatMap((column) =>
    [0, grid.rows - 1].flatMap((row) => [0, grid.slices - 1].map((slice) => pointAt(grid, [column, row, slice]))))

/** Through the middle of the volume, from the feet up: about where a spine runs. */
function buildSpineStarterCenterline(grid: VolumeGrid): readonly Vector3[] {
  const corners = cornersOf(grid)
  const [x, y, z] = ([0, 1, 2] as const).map((axis) => {
    const places = corners.map((corner) => corner[axis])
    return [Math.min(...places), Math.max(...places)] as const
  }) as [readonly [number, number], readonly [number, number], readonly [number, number]]
  const margin = STARTER_MARGIN * (z[1] - z[0])
  return STARTER_PLACES.map((place) => [
    (x[0] + x[1]) / 2, (y[0] + y[1]) / 2, z[0] + margin + place * (z[1] - z[0] - 2 * margin),
  ])
}

/** Smooth through the user's points; with fewer than two, a line to begin with. */
export function assistCenterlineFromSeeds(seeds: readonly Vector3[], grid: VolumeGrid): readonly Vector3[] {
  if (seeds.length < 2) return buildSpineStarterCenterline(grid)
  return seeds.length > SMOOTH_POINTS ? seeds : splineThroughControlPoints(seeds)
}

/** Finds what the user points at. */
import { along, cross, dot, minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { reachOf, voxelAt } from '#shared/geometry/volume-grid.ts'
import type { Plane, Scene } from '../messages.ts'
import { isInLesion, type LesionMarks } from '../voxels/lesion-bodies.ts'
import type { VoxelStore } from '../voxels/voxel-store.ts'
import { seenFrom } from './colour-table.ts'

/** What can be pointed at: the volume as the scene shows it, with its lesions. */
export type Sight = { readonly store: VoxelStore; readonly scene: Scene; readonly marks?: LesionMarks }

/** Tissue of a lower opacity does not hide what lies behind it. */
const SOLID = 0.5

/** The value from which tissue is solid. It is infinite where the volume is shown as a haze. */
const solidFrom = ({ colouring }: Scene): number => colouring.opacity.find(([, opacity]) => opacity >= SOLID)?.[0] ?? Infinity

/** The darkest parts of an image are not drawn. Within the volume, these are more than outside of it. */
const isDrawn = (value: number, [black, white]: Scene['greys'], isInVolume: boolean) => value - black > (isInVolume ? 0.2 : 0.015) * (white - black)

/** Whether the volume is shown at a place that lies in this voxel. The box or the cutting plane may have taken it away there. */
function isShownAt({ store: { grid }, scene: { box: [from, to], cutPlane, isVolumeShown } }: Sight, at: Vector3, [i, j, k]: Vector3): boolean {
  const isOutside = [(i + 0.5) / grid.columns, (j + 0.5) / grid.rows, (k + 0.5) / grid.slices].some((share, axis) => share < from[axis]! || share > to[axis]!)
  return isVolumeShown && !isOutside && !(cutPlane && dot(minus(at, cutPlane.origin), cutPlane.normal) < 0)
}

/**
 * Follows the line of sight through `point` to what is seen there: a lesion, an image, or solid tissue. Where there is only haze on
 * the way, that is where the haze begins, and in a projection it is the brightest point.
 */
export function seenAt(sight: Sight, point: Vector3): Vector3 | undefined {
  const { store: { grid, voxels, removed }, scene, marks } = sight
  const { columns, rows, slices, spacing } = grid
  const { eye: { normal, centre }, isMip, greys, colouring } = scene
  const solid = solidFrom(scene)
  const step = Math.min(...spacing) / 2
  const reach = reachOf(grid, normal) + Math.abs(dot(minus(point, centre), normal))
  /** How far towards the eye the line of sight meets each image. */
  const images = scene.slices.map((image: Plane) => dot(minus(image.origin, point), image.normal) / dot(normal, image.normal))
  let brightest = seenFrom(colouring)
  let found: Vector3 | undefined
  let behind: Vector3 | undefined
  for (let way = reach; way > -reach; way -= step) {
    const at = along(point, [way, normal])
    const [i, j, k] = voxelAt(grid, at).map(Math.round) as [number, number, number]
    if (i < 0 || j < 0 || k < 0 || i >= columns || j >= rows || k >= slices) continue
    if (marks && isInLesion(marks, [i, j, k], scene.lesionColours)) return at
    const index = (k * rows + j) * columns + i
    const value = voxels[index]!
    const isShown = isShownAt(sight, at, [i, j, k])
    if (images.some((image) => image >= way && image < way + step) && isDrawn(value, greys, isShown)) {
      if (!isMip) return at
      behind ??= at
    }
    if (!isShown || removed?.[index] === 1) continue
    if (!isMip && value > solid) return at
    if (value > brightest && (isMip || !found)) {
      brightest = value
      found = at
    }
  }
  return found ?? behind
}

/** What lies this much deeper than the rim of a gap through which it is seen is not what the user points at. */
const DEEP_MM = 50
const WIDEST_MM = 50
const STEP_MM = 1.5
const WAYS = 8
/** What falls off by more than this from one step to the next is not the ground behind a gap, but a thing of its own. */
const FALL_MM = 10

type Rim = { readonly away: number; readonly height: number }

/**
 * The height at which the rim of a gap lies around a place, if there is a gap. `heightAt` tells how near to the eye is what one sees at
 * so many mm to the right and upwards, and is -Infinity where one sees nothing.
 */
function heightOfRim(heightAt: (right: number, up: number) => number): number | undefined {
  const ground = heightAt(0, 0)
  const rimTowards = (turn: number): Rim | undefined => {
    let lowest = ground
    for (let away = STEP_MM; away <= WIDEST_MM; away += STEP_MM) {
      const height = heightAt(away * Math.cos(turn), away * Math.sin(turn))
      if (height > ground + DEEP_MM) return { away, height }
      if (lowest - height > FALL_MM) return undefined
      lowest = Math.min(lowest, height)
    }
    return undefined
  }
  const rims: Rim[] = []
  for (let way = 0; way < WAYS; way++) {
    const rim = rimTowards((way / WAYS) * 2 * Math.PI)
    if (!rim) return undefined
    rims.push(rim)
  }
  // The rim may be slanted. Between two opposite places of it, the nearer one counts for more.
  const between = rims.slice(WAYS / 2).map((b, way) => (rims[way]!.height * b.away + b.height * rims[way]!.away) / (rims[way]!.away + b.away))
  return between.reduce((sum, height) => sum + height, 0) / between.length
}

/** Finds the point that the user means who points at the line of sight through `point`. Whoever points into a gap, such as a foramen, means the gap. */
export function pick(sight: Sight, point: Vector3): Vector3 | undefined {
  const { isMip, eye: { normal, up } } = sight.scene
  const seen = seenAt(sight, point)
  const right = cross(up, normal)
  const height = isMip ? undefined : heightOfRim((x, y) => {
    const at = x === 0 && y === 0 ? seen : seenAt(sight, along(point, [x, right], [y, up]))
    return at ? dot(at, normal) : -Infinity
  })
  return height === undefined ? seen : along(point, [height - dot(point, normal), normal])
}

/** The tip of an arrow lies on what it points at, give or take a few voxels. */
const BEHIND_MM = 8
/** Where less than this was cut away at the tip, one still sees what it points at. */
const SHAVED_MM = 3

/** Whether the tissue at the point was cut away. Beside the volume there was none. */
function isCutAway(sight: Sight, point: Vector3): boolean {
  const { grid, removed } = sight.store
  const [i, j, k] = voxelAt(grid, point).map(Math.round) as [number, number, number]
  if (i < 0 || j < 0 || k < 0 || i >= grid.columns || j >= grid.rows || k >= grid.slices) return false
  return !isShownAt(sight, point, [i, j, k]) || removed?.[(k * grid.rows + j) * grid.columns + i] === 1
}

/** Whether one sees something else or nothing at the point, for that lies in front of it, or the point's own tissue was cut away. */
export function isHidden(sight: Sight, point: Vector3): boolean {
  const { scene } = sight
  const seen = seenAt(sight, point)
  if (!seen) return isCutAway(sight, point)
  const nearer = dot(minus(seen, point), scene.eye.normal)
  if (isCutAway(sight, point)) return Math.abs(nearer) > SHAVED_MM
  return nearer > BEHIND_MM && !scene.isMip && solidFrom(scene) < Infinity
}

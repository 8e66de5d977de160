/**
 * Whether a series was taken with a tilted gantry: its slices are parallel, but each lies a little beside the one
 * before, so that a volume stacked from them is sheared.
 */
import type { InstanceRecord } from '../../images/instance-record.ts'
import { singleFrames } from '../../images/single-frames.ts'
import { remember } from '../../remember.ts'
import { degreesBetween } from '../angles.ts'
import { median, middleItem } from '../median.ts'
import { ROUNDING_MM, SAME_DIRECTION_COSINE, SAME_POSITION_MM } from './slice-limits.ts'
import { getInstancePlane, hasValidPlaneGeometry } from './slice-plane.ts'
import { along, distanceBetween, dot, lengthOf, minus } from '../vectors.ts'

export type TiltedSlice = Pick<InstanceRecord, 'imagePositionPatient' | 'imageOrientationPatient' | 'gantryDetectorTilt' | 'frames'>

type GantryTiltDetection = {
  readonly tilted: boolean
  readonly angleDeg: number
  /** What speaks for a tilt. An angle that only the file states does not make the series count as tilted. */
  readonly source: 'none' | 'geometry' | 'both' | 'tag'
}

/** A smaller angle moves the anatomy by less than the user could see. */
const THRESHOLD_DEG = 1
/** Two steps that are equal in the patient may differ by twice the rounding in each of their three numbers. */
const SAME_STEP_MM = 2 * Math.sqrt(3) * ROUNDING_MM

/**
 * The angle between the normal of the slices and the line from one slice to the next. Only slices that lie in the direction
 * of the first one count.
 */
export function gantryTiltGeometryAngleDeg(slices: readonly TiltedSlice[]): number | undefined {
  const planes = slices.flatMap((slice) => (hasValidPlaneGeometry(slice) ? [getInstancePlane(slice)!] : []))
  const normal = planes[0]?.normal
  if (!normal) return undefined
  const positions = planes
    .filter((plane) => Math.abs(dot(plane.normal, normal)) > SAME_DIRECTION_COSINE)
    .map(({ ipp }) => ipp)
    .toSorted((a, b) => dot(a, normal) - dot(b, normal))
  const steps = positions
    .slice(1)
    .map((position, index) => minus(position, positions[index]!))
    .filter((step) => lengthOf(step) >= SAME_POSITION_MM)
    // The longest first: of two in the middle, the shorter one is the likelier to lead from a slice to its neighbour.
    .toSorted((a, b) => lengthOf(b) - lengthOf(a))
  const usual = middleItem(steps)
  if (!usual) return undefined
  // In a single step of a thin slice, the rounding of its positions would pass for a tilt. Over many it cancels out.
  const alike = steps.filter((step) => distanceBetween(step, usual) <= SAME_STEP_MM)
  return degreesBetween(along([0, 0, 0], ...alike.map((step) => [1, step] as const)), normal)
}

function statedAngleDeg(slices: readonly TiltedSlice[]): number {
  return Math.abs(median(slices.flatMap(({ gantryDetectorTilt: tilt }) => (Number.isFinite(tilt) ? [tilt!] : []))) ?? 0)
}

export const detectGantryTilt = remember((files: readonly TiltedSlice[]): GantryTiltDetection => {
  const slices = singleFrames(files)
  const measured = slices.length < 2 ? undefined : gantryTiltGeometryAngleDeg(slices)
  const stated = slices.length < 2 ? 0 : statedAngleDeg(slices)
  const isStated = stated > THRESHOLD_DEG
  if (measured === undefined) return { tilted: false, angleDeg: isStated ? stated : 0, source: isStated ? 'tag' : 'none' }
  const tilted = measured > THRESHOLD_DEG
  return { tilted, angleDeg: measured, source: tilted ? (isStated ? 'both' : 'geometry') : 'none' }
})

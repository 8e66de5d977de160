/**
 * Whether a series was taken with a tilted gantry: its slices are parallel, but each lies a little beside the one
 * before, so that a volume stacked from them is sheared.
 */
import type { InstanceRecord, Vector3 } from '../images/instance-record.ts'
import { remember } from '../remember.ts'
import { getInstancePlane, hasValidPlaneGeometry } from './slice-plane.ts'
import { dot, minus } from './vectors.ts'

export type TiltedSlice = Pick<InstanceRecord, 'imagePositionPatient' | 'imageOrientationPatient' | 'gantryDetectorTilt'>

type GantryTiltDetection = {
  readonly tilted: boolean
  readonly angleDeg: number
  /** What speaks for a tilt. An angle that only the file states does not make the series count as tilted. */
  readonly source: 'none' | 'geometry' | 'both' | 'tag'
}

const THRESHOLD_DEG = 1
/** Slices turned further than about 2.6 degrees against the first are left out. */
const SAME_DIRECTION_COSINE = 0.999
const SHORTEST_STEP_MM = 1e-8

const length = (vector: Vector3) => Math.sqrt(dot(vector, vector))

/** The angle between the normal of the slices and the line from one slice to the next. */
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
    .filter((step) => length(step) >= SHORTEST_STEP_MM)
    .toSorted((a, b) => length(a) - length(b))
  const usual = steps[Math.floor((steps.length - 1) / 2)]
  return usual && (Math.acos(Math.min(1, Math.abs(dot(usual, normal)) / length(usual))) * 180) / Math.PI
}

function statedAngleDeg(slices: readonly TiltedSlice[]): number {
  const stated = slices.flatMap(({ gantryDetectorTilt: tilt }) => (Number.isFinite(tilt) ? [tilt!] : [])).toSorted((a, b) => a - b)
  const middle = (stated.length - 1) / 2
  return stated.length === 0 ? 0 : Math.abs((stated[Math.floor(middle)]! + stated[Math.ceil(middle)]!) / 2)
}

export const detectGantryTilt = remember((slices: readonly TiltedSlice[]): GantryTiltDetection => {
  const measured = slices.length < 2 ? undefined : gantryTiltGeometryAngleDeg(slices)
  const stated = slices.length < 2 ? 0 : statedAngleDeg(slices)
  const isStated = stated > THRESHOLD_DEG
  if (measured === undefined) return { tilted: false, angleDeg: isStated ? stated : 0, source: isStated ? 'tag' : 'none' }
  const tilted = measured > THRESHOLD_DEG
  return { tilted, angleDeg: measured, source: tilted ? (isStated ? 'both' : 'geometry') : 'none' }
})

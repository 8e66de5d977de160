/** What lies across the centre line: at each of its points one direction to the patient's side and one to the back. */
import { along, cross, dot, minus } from '#shared/geometry/vectors.ts'
import type { Vector3 } from '#shared/instance-record.ts'
import { lengthOf } from './resample.ts'

/** Of a line's length, the fall from its first to its last point from which on it runs from the head to the feet. */
const HEAD_TO_FOOT_SHARE = 0.25
/** Below it, a direction along the line is none across it. */
const LEAST_ACROSS = 1e-3

const NOWHERE: Vector3 = [0, 0, 0]

const scaled = (way: Vector3, by: number) => along(NOWHERE, [by, way])
const normalised = (way: Vector3) => scaled(way, 1 / (lengthOf(way) || 1))

/** Whether the line begins at the head. It is then gone through backwards, so that whichever end came first, its images are the same. */
export function isSuperiorFirst(line: readonly Vector3[]): boolean {
  const length = line.slice(1).reduce((sum, point, index) => sum + lengthOf(minus(point, line[index]!)), 0)
  const fall = line.length < 2 ? 0 : line[0]![2] - line.at(-1)![2]
  return fall > 0 && fall >= HEAD_TO_FOOT_SHARE * length
}

function tangentAt(line: readonly Vector3[], index: number): Vector3 {
  return normalised(minus(line[Math.min(line.length - 1, index + 1)]!, line[Math.max(0, index - 1)]!))
}

const projectPerpendicular = (way: Vector3, tangent: Vector3): Vector3 => along(way, [-dot(way, tangent), tangent])

/** Of length 1 and at right angles to each other, as long as the tangent has a length. */
type CprFrame = {
  /** Towards the patient's right, as far as the line leaves a choice. */
  readonly lateral: Vector3
  /** Along a line upwards, towards the back: images across it begin at the front. */
  readonly anterior: Vector3
}

function cprFrameAt(tangent: Vector3): CprFrame {
  const right = projectPerpendicular([-1, 0, 0], tangent)
  const lateral = normalised(lengthOf(right) < LEAST_ACROSS ? projectPerpendicular([0, -1, 0], tangent) : right)
  return { lateral, anterior: normalised(cross(lateral, tangent)) }
}

export type PlacedFrame = CprFrame & {
  /** Towards the head on a line between head and feet, otherwise towards its last point. */
  readonly tangent: Vector3
}

/** `superiorFirst` of the whole line. */
export function frameOfLineAt(line: readonly Vector3[], index: number, superiorFirst: boolean): PlacedFrame {
  const tangent = scaled(tangentAt(line, index), superiorFirst ? -1 : 1)
  return { tangent, ...cprFrameAt(tangent) }
}

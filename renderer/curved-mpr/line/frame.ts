/** What lies across the centre line: at each of its points one direction to the patient's side and one to the back. */
import { TOWARDS } from '#shared/geometry/body-planes.ts'
import { along, cross, distanceBetween, dot, lengthOf, minus, pathLength, scaled, unit, type Vector3 } from '#shared/geometry/vectors.ts'

/** Of a line's length, the fall from its first to its last point from which on it runs from the head to the feet. */
const HEAD_TO_FOOT_SHARE = 0.25
const REFERENCES: readonly Vector3[] = [TOWARDS.R, TOWARDS.A, TOWARDS.S]

/** Whether the line begins at the head. It is then gone through backwards, so that whichever end came first, its images are the same. */
export function isSuperiorFirst(line: readonly Vector3[]): boolean {
  const fall = line.length < 2 ? 0 : line[0]![2] - line.at(-1)![2]
  return fall > 0 && fall >= HEAD_TO_FOOT_SHARE * pathLength(line)
}

/**
 * Over so many mm before a corner and behind it, the view across the line turns. Were it to turn at once, what lies on
 * the inner side would be seen twice, and on the outer side some of it not at all.
 */
const TURN_MM = 5

function tangentAt(line: readonly Vector3[], index: number, turnSteps: number): Vector3 {
  const last = line.length - 1
  const reach = Math.max(1, Math.min(turnSteps, index, last - index))
  return unit(minus(line[Math.min(last, index + reach)]!, line[Math.max(0, index - reach)]!))
}

const projectPerpendicular = (way: Vector3, tangent: Vector3): Vector3 => along(way, [-dot(way, tangent), tangent])

/** Across the line at one of its points. Of length 1 and at right angles to each other, as long as the tangent has a length. */
export type PlacedFrame = {
  /** Towards the patient's right, unless the line itself leads there. */
  readonly lateral: Vector3
  /** Along a line upwards, towards the back: images across it begin at the front. */
  readonly posterior: Vector3
  /** Towards the head on a line between head and feet, otherwise towards its last point. */
  readonly tangent: Vector3
}

/**
 * For each point of a line in even steps. All go by one reference, which the line never runs along: it would be lost there, and
 * what lies beside the line would jump from one side of the strips to the other.
 */
export function framesOfLine(line: readonly Vector3[], superiorFirst: boolean): readonly PlacedFrame[] {
  const turnSteps = Math.round(TURN_MM / distanceBetween(line[1]!, line[0]!))
  const tangents = line.map((_, index) => scaled(tangentAt(line, index, turnSteps), superiorFirst ? -1 : 1))
  const clearance = (way: Vector3) => tangents.reduce((least, tangent) => Math.min(least, lengthOf(projectPerpendicular(way, tangent))), 1)
  const reference = REFERENCES.reduce((best, way) => (clearance(way) > 2 * clearance(best) ? way : best))
  return tangents.map((tangent) => {
    const across = unit(projectPerpendicular(reference, tangent))
    // The head is up in a cross-section, not at its side.
    const lateral = reference === TOWARDS.S ? cross(tangent, across) : across
    return { tangent, lateral, posterior: unit(cross(lateral, tangent)) }
  })
}

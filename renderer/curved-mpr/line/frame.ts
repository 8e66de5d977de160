/** At each point of the centre line two directions across it: one to the patient's side and one to the back. */
import { TOWARDS } from '#shared/geometry/body-planes.ts'
import { along, cross, distanceBetween, dot, lengthOf, minus, pathLength, scaled, unit, type Vector3 } from '#shared/geometry/vectors.ts'

/** A line runs from the head to the feet if it ends lower than it begins by at least this share of its length. */
const HEAD_TO_FOOT_SHARE = 0.25
/** A line leads up or down on the whole if one end lies above the other by at least this share of their distance. */
const UPRIGHT_SHARE = 0.4

/**
 * Lines that begin at the head are gone through backwards, so that their images do not depend on the end at which the
 * user began.
 */
export function isSuperiorFirst(line: readonly Vector3[]): boolean {
  const fall = line.length < 2 ? 0 : line[0]![2] - line.at(-1)![2]
  return fall > 0 && fall >= HEAD_TO_FOOT_SHARE * pathLength(line)
}

/**
 * At a corner of the line, the plane across it turns over this distance on both sides. If it turned at once, tissue on
 * the inner side would be seen twice, and some on the outer side not at all.
 */
const TURN_MM = 5

function tangentAt(line: readonly Vector3[], index: number, turnSteps: number): Vector3 {
  const last = line.length - 1
  const reach = Math.max(1, Math.min(turnSteps, index, last - index))
  return unit(minus(line[Math.min(last, index + reach)]!, line[Math.max(0, index - reach)]!))
}

const projectPerpendicular = (way: Vector3, tangent: Vector3): Vector3 => along(way, [-dot(way, tangent), tangent])

/** Three directions at a point of the line. They have the length 1 and are at right angles to each other. */
export type PlacedFrame = {
  /** Leads to the patient's right, unless the line itself leads there. */
  readonly lateral: Vector3
  /** Leads to the patient's back if the line runs upwards. Images across the line therefore begin at the front. */
  readonly posterior: Vector3
  /** Leads along the line: to the head if the line runs between head and feet, otherwise to its last point. */
  readonly tangent: Vector3
}

/**
 * The line must be in even steps. All its points share one reference direction, and never one along which the line
 * runs: there it would be of no use, and what lies beside the line would jump from one side of the strips to the other.
 */
export function framesOfLine(line: readonly Vector3[], superiorFirst: boolean): readonly PlacedFrame[] {
  const turnSteps = Math.round(TURN_MM / distanceBetween(line[1]!, line[0]!))
  const tangents = line.map((_, index) => scaled(tangentAt(line, index, turnSteps), superiorFirst ? -1 : 1))
  const clearance = (way: Vector3) => tangents.reduce((least, tangent) => Math.min(least, lengthOf(projectPerpendicular(way, tangent))), 1)
  const [first, last] = [line[0]!, line.at(-1)!]
  const isUpright = Math.abs(last[2] - first[2]) >= UPRIGHT_SHARE * distanceBetween(first, last)
  // A vessel may run sideways for a while on its way down. The patient's front stays at the top of its cross-sections then.
  const references = [TOWARDS.R, isUpright ? TOWARDS.P : TOWARDS.A, TOWARDS.S]
  const reference = references.reduce((best, way) => (clearance(way) > 2 * clearance(best) ? way : best))
  // In a cross-section, the back and the head are at the bottom and the top, and not at the side.
  const isLateral = reference === TOWARDS.R || reference === TOWARDS.A
  return tangents.map((tangent) => {
    const across = unit(projectPerpendicular(reference, tangent))
    const lateral = isLateral ? across : cross(tangent, across)
    return { tangent, lateral, posterior: unit(cross(lateral, tangent)) }
  })
}

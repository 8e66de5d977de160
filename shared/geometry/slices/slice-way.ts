import { dot, unit, type Vector3 } from '../vectors.ts'

/** Rebuilt planes lead from the right to the left of the patient, from the front to the back and from the head to the feet. */
const ONWARD: Vector3 = [1, 1, -1]
/** The cosine of 45 degrees. */
const MOSTLY = Math.SQRT1_2

/**
 * Whether the next slice of a plane lies against its normal. Planes that are those of the series follow each other as its
 * images do, so that the wheel leads the same way in all windows. `seriesWay` leads from the first image to the last.
 */
export function leadsAgainst(normal: Vector3, seriesWay: Vector3): boolean {
  const alongSeries = dot(normal, unit(seriesWay))
  if (Math.abs(alongSeries) > MOSTLY) return alongSeries < 0
  const sizes = normal.map(Math.abs)
  const axis = sizes.indexOf(Math.max(...sizes))
  return normal[axis]! * ONWARD[axis]! < 0
}

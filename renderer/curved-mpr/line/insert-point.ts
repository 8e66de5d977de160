/** Where a new point belongs in the centre line. */
import { along, distanceBetween, dot, minus, type Vector3 } from '#shared/geometry/vectors.ts'

/**
 * A point beside the first segment extends the line if it lies before this share of the segment, and one beside the
 * last segment if it lies behind this share. Otherwise it is put between two points.
 */
const [START_SHARE, END_SHARE] = [0.08, 0.92]
/** A new point that lies closer than this to an existing one is ignored: it would only put a kink into the line. */
const LEAST_GAP_MM = 1.5
/** Distances, in mm, that differ by less are equal and were only computed in two ways. */
const ROUNDING_MM = 1e-6

type Nearest = { readonly segment: number; readonly share: number; readonly distance: number }

function nearestSegment(line: readonly Vector3[], point: Vector3): Nearest {
  const segments = line.slice(0, -1).map((from, segment): Nearest => {
    const way = minus(line[segment + 1]!, from)
    const square = dot(way, way)
    const share = square === 0 ? 0 : Math.min(1, Math.max(0, dot(minus(point, from), way) / square))
    return { segment, share, distance: distanceBetween(point, along(from, [share, way])) }
  })
  return segments.reduce((best, each) => (each.distance < best.distance - ROUNDING_MM ? each : best))
}

/**
 * Puts the point before the line, behind it or into its nearest segment. Answers the line itself if the point lies too
 * close to another one.
 */
export function insertPointAlongPolyline(line: readonly Vector3[], point: Vector3): readonly Vector3[] {
  if (line.length < 2) return [...line, point]
  const { segment, share, distance } = nearestSegment(line, point)
  const [toFirst, toLast] = [distanceBetween(point, line[0]!), distanceBetween(point, line.at(-1)!)]
  if (toFirst <= distance + ROUNDING_MM && toFirst <= toLast && segment === 0 && share < START_SHARE) return [point, ...line]
  if (toLast <= distance + ROUNDING_MM && segment === line.length - 2 && share > END_SHARE) return [...line, point]
  if (Math.min(distanceBetween(point, line[segment]!), distanceBetween(point, line[segment + 1]!)) < LEAST_GAP_MM) return line
  return line.toSpliced(segment + 1, 0, point)
}

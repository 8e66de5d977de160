/** Where a new point belongs in the centre line. */
import { along, distanceBetween, dot, minus, pathLength, unit, type Vector3 } from '#shared/geometry/vectors.ts'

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

/** Of two places for a point, the end of the line is meant unless it lies so many times as far away. */
const END_COUNTS = 1.5
/**
 * The first two points may be both ends of a bend, and the third one its top. That is about as far from the one as from the other, and the
 * line goes on only to a point whose way from the second is at most this share of that from the first.
 */
const THIRD_COUNTS = 0.8
/** The cosine of the sharpest turn, of 120 degrees, in which a line goes on. */
const SHARPEST_TURN = -0.5

/**
 * Whether the point lies where the line goes on. People click along a vessel from one end to the other, and where it turns back, as the
 * aorta does, the next point may lie nearer to the line's first part than to its end.
 */
function goesOn(line: readonly Vector3[], point: Vector3): boolean {
  const [before, end] = line.slice(-2) as [Vector3, Vector3]
  const way = distanceBetween(end, point)
  if (line.length === 2 && way > THIRD_COUNTS * distanceBetween(before, point)) return false
  const isTurnedBack = dot(unit(minus(end, before)), unit(minus(point, end))) < SHARPEST_TURN
  const detours = line.slice(1).map((to, index) => pathLength([line[index]!, point, to]) - distanceBetween(line[index]!, to))
  return !isTurnedBack && way <= END_COUNTS * Math.min(distanceBetween(line[0]!, point), ...detours)
}

/**
 * Puts the point before the line, behind it or into its nearest segment. Answers the line itself if the point lies too
 * close to another one.
 */
export function insertPointAlongPolyline(line: readonly Vector3[], point: Vector3): readonly Vector3[] {
  if (line.length < 2 || goesOn(line, point)) return [...line, point]
  const { segment, share, distance } = nearestSegment(line, point)
  const [toFirst, toLast] = [distanceBetween(point, line[0]!), distanceBetween(point, line.at(-1)!)]
  if (toFirst <= distance + ROUNDING_MM && toFirst <= toLast && segment === 0 && share < START_SHARE) return [point, ...line]
  if (toLast <= distance + ROUNDING_MM && segment === line.length - 2 && share > END_SHARE) return [...line, point]
  if (Math.min(distanceBetween(point, line[segment]!), distanceBetween(point, line[segment + 1]!)) < LEAST_GAP_MM) return line
  return line.toSpliced(segment + 1, 0, point)
}

/**
 * Adds shapes to a region and takes them away. Parts that come to touch become one, and a part that is cut through
 * becomes two.
 */
import { areaWithin } from '#shared/geometry/polygon.ts'
import type { Point2, Polygon } from '#shared/lesions/volume-records.ts'
import { MAX_POLYGON_POINTS } from '#shared/settings/limits.ts'
import { FINE, type Region, type Resolution } from '../region.ts'
import { crossesItself, spansOfPolygon, spansOfStroke, type ImageSize, type DrawnImage, type Stroke } from './hand-shapes.ts'
import { rougher, TOLERANCE } from './ring.ts'
import { changed, regionOfSpans, spansOf, touch, type Change, type Spans } from './spans.ts'

/** Answers undefined if nothing of the region is left. The polygon's last point is joined to its first. */
export const withPolygon = (region: Region | undefined, polygon: Polygon, change: Change, image: ImageSize): Region | undefined =>
  change === 'add' && areaWithin(polygon) > 0 && !crossesItself(polygon, image)
    ? withLine(region, rougher(polygon, TOLERANCE), image)
    : withShape(region, spansOfPolygon(polygon, image, FINE), change)

/** The line around what the given one encloses on the image. Where it leaves the image, it runs along the border. */
function onImage(line: Polygon, { columns, rows }: ImageSize): Polygon {
  const borders = [[0, 0, 1], [0, columns, -1], [1, 0, 1], [1, rows, -1]] as const
  return borders.reduce<Polygon>((left, [axis, border, inwards]) => {
    const depthOf = (point: Point2) => (point[axis] - border) * inwards
    if (left.every((point) => depthOf(point) >= 0)) return left
    return left.flatMap((point, index) => {
      const before = left.at(index - 1)!
      const [depth, depthBefore] = [depthOf(point), depthOf(before)]
      const share = depthBefore / (depthBefore - depth)
      const crossing = [before[0] + share * (point[0] - before[0]), before[1] + share * (point[1] - before[1])] as const
      return [...(depth >= 0 !== depthBefore >= 0 ? [crossing.with(axis, border) as unknown as Point2] : []), ...(depth >= 0 ? [point] : [])]
    })
  }, line)
}

/** Adds what lies within the line, which the region keeps if it touches neither them nor itself. */
export function withLine(region: Region | undefined, line: Polygon, image: ImageSize): Region | undefined {
  const shape = spansOfPolygon(line, image, FINE)
  const after = withShape(region, shape, 'add')
  const isAlone = !region || (region.lines && !touch(spansOf(region, FINE), shape))
  const own = onImage(line, image)
  if (!after || after === region || !isAlone || own.length > MAX_POLYGON_POINTS || crossesItself(own, image)) return after
  return { ...after, lines: [...(region?.lines ?? []), own] }
}

export const withStroke = (region: Region | undefined, stroke: Stroke, change: Change, image: DrawnImage): Region | undefined =>
  withShape(region, spansOfStroke(stroke, image, FINE), change)

/** Answers the very same object if the shape changes nothing, so that callers can tell. */
function withShape(region: Region | undefined, shape: Spans, change: Change): Region | undefined {
  if (shape.rows.every((row) => row.length === 0)) return region
  if (!region) return change === 'add' ? regionOfSpans(shape) : undefined
  const before = spansOf(region, FINE)
  const after = changed(before, shape, change)
  const isSame = after.top === before.top && after.rows.length === before.rows.length
    && after.rows.every((row, index) => row.length === before.rows[index]!.length && row.every((column, at) => column === before.rows[index]![at]))
  return isSame ? region : regionOfSpans(after)
}

/** The result has the resolution of the finest region. */
export function union(regions: readonly Region[]): Region | undefined {
  const [first, ...others] = regions
  if (!first || others.length === 0) return first
  const finest = Math.max(...regions.map(({ resolution = 1 }) => resolution)) as Resolution
  return regionOfSpans(others.reduce((sum, each) => changed(sum, spansOf(each, finest), 'add'), spansOf(first, finest)))
}

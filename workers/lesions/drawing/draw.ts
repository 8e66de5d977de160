/**
 * Adds shapes to a region and takes them away. Parts that come to touch become one, and a part that is cut through
 * becomes two.
 */
import { areaWithin } from '#shared/geometry/polygon.ts'
import type { Polygon } from '#shared/lesions/volume-records.ts'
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

const isOnImage = (line: Polygon, { columns, rows }: ImageSize) => line.every(([x, y]) => x >= 0 && y >= 0 && x <= columns && y <= rows)

/** Adds what lies within the line, which the region keeps if it touches nothing, neither itself nor the border of the image. */
export function withLine(region: Region | undefined, line: Polygon, image: ImageSize): Region | undefined {
  const shape = spansOfPolygon(line, image, FINE)
  const after = withShape(region, shape, 'add')
  const isAlone = !region || (region.lines && !touch(spansOf(region, FINE), shape))
  if (!after || after === region || !isAlone || line.length > MAX_POLYGON_POINTS || !isOnImage(line, image) || crossesItself(line, image)) return after
  return { ...after, lines: [...(region?.lines ?? []), line] }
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

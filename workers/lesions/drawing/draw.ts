/**
 * Adds shapes to a region and takes them away. Parts that come to touch become one, and a part that is cut through
 * becomes two.
 */
import type { Polygon } from '#shared/lesions/volume-records.ts'
import { FINE, type Region, type Resolution } from '../region.ts'
import { spansOfPolygon, spansOfStroke, type ImageSize, type DrawnImage, type Stroke } from './hand-shapes.ts'
import { changed, regionOfSpans, spansOf, type Change, type Spans } from './spans.ts'

/** Answers undefined if nothing of the region is left. The polygon's last point is joined to its first. */
export const withPolygon = (region: Region | undefined, polygon: Polygon, change: Change, image: ImageSize): Region | undefined =>
  withShape(region, spansOfPolygon(polygon, image, FINE), change)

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

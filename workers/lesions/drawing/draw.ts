/** Adding to a region and taking from it. What touches joins, what is parted is parted, without anybody's doing. */
import type { Polygon } from '#shared/lesions/volume-records.ts'
import { FINE, type Region, type Resolution } from '../region.ts'
import { spansOfPolygon, spansOfStroke, type ImageSize, type Plane, type Stroke } from './hand-shapes.ts'
import { changed, regionOfSpans, spansOf, type Change, type Spans } from './spans.ts'

/** Nothing is left where all is taken. The polygon closes itself. */
export const withPolygon = (region: Region | undefined, polygon: Polygon, change: Change, image: ImageSize): Region | undefined =>
  withShape(region, spansOfPolygon(polygon, image, FINE), change)

export const withStroke = (region: Region | undefined, stroke: Stroke, change: Change, image: Plane): Region | undefined =>
  withShape(region, spansOfStroke(stroke, image, FINE), change)

/** The same region, not another one like it, where the shape changes nothing. */
function withShape(region: Region | undefined, shape: Spans, change: Change): Region | undefined {
  if (shape.rows.every((row) => row.length === 0)) return region
  if (!region) return change === 'add' ? regionOfSpans(shape) : undefined
  const before = spansOf(region, FINE)
  const after = changed(before, shape, change)
  const isSame = after.top === before.top && after.rows.length === before.rows.length
    && after.rows.every((row, index) => row.length === before.rows[index]!.length && row.every((column, at) => column === before.rows[index]![at]))
  return isSame ? region : regionOfSpans(after)
}

/** As finely cut as the finest of them. */
export function union(regions: readonly Region[]): Region | undefined {
  const [first, ...others] = regions
  if (!first || others.length === 0) return first
  const finest = Math.max(...regions.map(({ resolution = 1 }) => resolution)) as Resolution
  return regionOfSpans(others.reduce((sum, each) => changed(sum, spansOf(each, finest), 'add'), spansOf(first, finest)))
}

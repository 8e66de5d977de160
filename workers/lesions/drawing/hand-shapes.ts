/** What the hand draws, as the cells whose centres lie in it. */
import { crossingsAt } from '#shared/geometry/polygon.ts'
import type { Point2, Polygon } from '#shared/lesions/volume-records.ts'
import type { Resolution } from '../region.ts'
import type { Row, Spans } from './spans.ts'

/** An image as far as drawing on it needs to know it. */
export type Plane = {
  readonly rows: number
  readonly columns: number
  /** In mm: from row to row, then from column to column. */
  readonly pixelSpacing: readonly [number, number]
}

export type ImageSize = Pick<Plane, 'rows' | 'columns'>

/** Where a round brush went, in a straight line; a dab where both ends are the same. */
export type Stroke = { readonly from: Point2; readonly to: Point2; readonly diameterMm: number }

/** Whatever the line runs round is inside, also where it crosses itself: a hand closes its loops a little late. */
export function spansOfPolygon(polygon: Polygon, image: ImageSize, resolution: Resolution): Spans {
  if (polygon.length < 3) return { resolution, top: 0, rows: [] }
  const corners = polygon.map(([x, y]) => [x * resolution, y * resolution] as const)
  const [top, bottom] = rowsBetween(corners.map(([, y]) => y), image, resolution)
  const crossings: { readonly at: number; readonly down: boolean }[][] = Array.from({ length: Math.max(0, bottom - top) }, () => [])
  let [x0, y0] = corners.at(-1)!
  for (const [x1, y1] of corners) {
    const first = Math.max(top, Math.ceil(Math.min(y0, y1) - 0.5))
    const end = Math.min(bottom, Math.ceil(Math.max(y0, y1) - 0.5))
    for (let row = first; row < end; row++) {
      crossings[row - top]!.push({ at: x0 + ((row + 0.5 - y0) / (y1 - y0)) * (x1 - x0), down: y1 > y0 })
    }
    ;[x0, y0] = [x1, y1]
  }
  const rows = crossings.map((row) => {
    const spans: [number, number][] = []
    let [turns, from] = [0, 0]
    for (const { at, down } of row.toSorted((a, b) => a.at - b.at)) {
      if (turns === 0) from = at
      turns += down ? 1 : -1
      if (turns === 0) spans.push([from, at])
    }
    return rowOf(spans, image.columns * resolution)
  })
  return { resolution, top, rows }
}

/** Round in mm, whatever the shape of the pixels. */
export function spansOfStroke({ from, to, diameterMm }: Stroke, { pixelSpacing: [down, across], ...image }: Plane, resolution: Resolution): Spans {
  const [cellDown, cellAcross] = [down / resolution, across / resolution]
  const radius = diameterMm / 2
  const [ax, ay, bx, by] = [from[0] * across, from[1] * down, to[0] * across, to[1] * down]
  const length = Math.hypot(bx - ax, by - ay)
  const [sideX, sideY] = length === 0 ? [0, 0] : [(-(by - ay) / length) * radius, ((bx - ax) / length) * radius]
  const sides: Polygon = [[ax + sideX, ay + sideY], [bx + sideX, by + sideY], [bx - sideX, by - sideY], [ax - sideX, ay - sideY]]
  const [top, bottom] = rowsBetween([ay - radius, ay + radius, by - radius, by + radius].map((y) => y / cellDown), image, resolution)
  const rows = Array.from({ length: Math.max(0, bottom - top) }, (_, row) => {
    const y = (top + row + 0.5) * cellDown
    // Two discs and what lies between them: all of it without a gap.
    const ends = [...discAt(ax, y - ay, radius), ...discAt(bx, y - by, radius), ...(length > 0 ? crossingsAt(sides, y) : [])]
    return ends.length === 0 ? [] : rowOf([[Math.min(...ends) / cellAcross, Math.max(...ends) / cellAcross]], image.columns * resolution)
  })
  return { resolution, top, rows }
}

function discAt(x: number, above: number, radius: number): readonly number[] {
  const half = Math.sqrt(radius ** 2 - above ** 2)
  return half >= 0 ? [x - half, x + half] : []
}

/** The rows whose centres lie between the lowest and the highest, and in the image. */
function rowsBetween(heights: readonly number[], { rows }: ImageSize, resolution: number): readonly [top: number, bottom: number] {
  const [lowest, highest] = [Math.min(...heights), Math.max(...heights)]
  return [Math.max(0, Math.ceil(lowest - 0.5)), Math.min(rows * resolution, Math.floor(highest + 0.5))]
}

/** Spans that come in order, as cells whose centres lie in them. */
function rowOf(spans: readonly (readonly [number, number])[], width: number): Row {
  const row: number[] = []
  for (const [from, to] of spans) {
    const first = Math.max(0, Math.ceil(from - 0.5))
    const end = Math.min(width, Math.floor(to + 0.5))
    if (end <= first) continue
    if (row.at(-1) === first) row.pop()
    else row.push(first)
    row.push(end)
  }
  return row
}

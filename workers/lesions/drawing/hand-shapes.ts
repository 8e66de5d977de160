/** Converts what the user draws to the cells that it covers. A cell is covered if its centre is. */
import { crossingsAt } from '#shared/geometry/polygon.ts'
import type { Point2, Polygon } from '#shared/lesions/volume-records.ts'
import { FINE, type Resolution } from '../region.ts'
import type { Row, Spans } from './spans.ts'

/** What has to be known of an image to draw on it. */
export type DrawnImage = {
  readonly rows: number
  readonly columns: number
  /** The distance between two rows and between two columns, in mm. */
  readonly pixelSpacing: readonly [number, number]
}

export type ImageSize = Pick<DrawnImage, 'rows' | 'columns'>

/** One straight movement of a round brush. Both ends are the same for a dab. */
export type Stroke = { readonly from: Point2; readonly to: Point2; readonly diameterMm: number }

/**
 * A polygon that crosses itself has no holes. Drawing a closed loop by hand, one usually goes a little beyond its
 * start, and that overlap must stay inside.
 */
export function spansOfPolygon(polygon: Polygon, image: ImageSize, resolution: Resolution): Spans {
  const { top, rows } = crossingsOf(polygon, image, resolution)
  const spans = rows.map((row) => {
    const found: [number, number][] = []
    let [windings, from] = [0, 0]
    for (const { at, down } of row) {
      if (windings === 0) from = at
      windings += down ? 1 : -1
      if (windings === 0) found.push([from, at])
    }
    return rowOf(found, image.columns * resolution)
  })
  return { resolution, top, rows: spans }
}

/** Going around without crossing itself, a line runs down on one side of what it encloses and up on the other, everywhere alike. */
export function crossesItself(polygon: Polygon, image: ImageSize): boolean {
  const { rows } = crossingsOf(polygon, image, FINE)
  const first = rows.find((row) => row.length > 0)?.[0]
  return rows.some((row) => row.some(({ down }, index) => (down === first!.down) !== (index % 2 === 0)))
}

type Crossing = { readonly at: number; readonly down: boolean }

/** Where the polygon crosses the middle of each row, from left to right. */
function crossingsOf(polygon: Polygon, image: ImageSize, resolution: Resolution): { readonly top: number; readonly rows: readonly (readonly Crossing[])[] } {
  if (polygon.length < 3) return { top: 0, rows: [] }
  const corners = polygon.map(([x, y]) => [x * resolution, y * resolution] as const)
  const [top, bottom] = rowsBetween(corners.map(([, y]) => y), image, resolution)
  const crossings: Crossing[][] = Array.from({ length: Math.max(0, bottom - top) }, () => [])
  let [x0, y0] = corners.at(-1)!
  for (const [x1, y1] of corners) {
    const first = Math.max(top, Math.ceil(Math.min(y0, y1) - 0.5))
    const end = Math.min(bottom, Math.ceil(Math.max(y0, y1) - 0.5))
    for (let row = first; row < end; row++) {
      crossings[row - top]!.push({ at: x0 + ((row + 0.5 - y0) / (y1 - y0)) * (x1 - x0), down: y1 > y0 })
    }
    ;[x0, y0] = [x1, y1]
  }
  return { top, rows: crossings.map((row) => row.toSorted((a, b) => a.at - b.at)) }
}

/** The brush is round in mm, also on an image whose pixels are not square. */
export function spansOfStroke({ from, to, diameterMm }: Stroke, { pixelSpacing: [down, across], ...image }: DrawnImage, resolution: Resolution): Spans {
  const [cellDown, cellAcross] = [down / resolution, across / resolution]
  const radius = diameterMm / 2
  const [ax, ay, bx, by] = [from[0] * across, from[1] * down, to[0] * across, to[1] * down]
  const length = Math.hypot(bx - ax, by - ay)
  const [sideX, sideY] = length === 0 ? [0, 0] : [(-(by - ay) / length) * radius, ((bx - ax) / length) * radius]
  const sides: Polygon = [[ax + sideX, ay + sideY], [bx + sideX, by + sideY], [bx - sideX, by - sideY], [ax - sideX, ay - sideY]]
  const [top, bottom] = rowsBetween([ay - radius, ay + radius, by - radius, by + radius].map((y) => y / cellDown), image, resolution)
  const rows = Array.from({ length: Math.max(0, bottom - top) }, (_, row) => {
    const y = (top + row + 0.5) * cellDown
    // A stroke covers a disc at each end and the rectangle between them, which never leave a gap in a row.
    const ends = [...discAt(ax, y - ay, radius), ...discAt(bx, y - by, radius), ...(length > 0 ? crossingsAt(sides, y) : [])]
    return ends.length === 0 ? [] : rowOf([[Math.min(...ends) / cellAcross, Math.max(...ends) / cellAcross]], image.columns * resolution)
  })
  return { resolution, top, rows }
}

function discAt(x: number, above: number, radius: number): readonly number[] {
  const half = Math.sqrt(radius ** 2 - above ** 2)
  return half >= 0 ? [x - half, x + half] : []
}

/** The rows of cells whose centres lie between the lowest and the highest of these heights, and within the image. */
function rowsBetween(heights: readonly number[], { rows }: ImageSize, resolution: number): readonly [top: number, bottom: number] {
  const [lowest, highest] = [Math.min(...heights), Math.max(...heights)]
  return [Math.max(0, Math.ceil(lowest - 0.5)), Math.min(rows * resolution, Math.floor(highest + 0.5))]
}

/** The cells whose centres lie in the spans, which must be in order. */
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

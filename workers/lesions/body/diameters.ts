/** Measures length and width of a lesion on the slice where it is largest, and its height over all slices. */
import type { Point2 } from '#shared/lesions/volume-records.ts'
import { areaOf, type Region } from '../region.ts'
import type { LesionSlice } from './body.ts'
import { pixelsOf } from './pixels.ts'

/** The distance between the centres of neighbouring columns, rows and slices, in mm. */
export type Spacing = { readonly column: number; readonly row: number; readonly slice: number }

export type Diameters = { readonly majorMm: number; readonly minorMm: number; readonly heightMm: number }

export function diametersOf(outlined: readonly LesionSlice[], spacing: Spacing): Diameters | undefined {
  const slices = outlined.toSorted((a, b) => a.slice - b.slice)
  const [first, last] = [slices[0], slices.at(-1)]
  if (!first || !last) return undefined
  const largest = slices.reduce((best, each) => (areaOf(each.region) > areaOf(best.region) ? each : best))
  const ends = endsOf(largest.region, spacing)
  // A line may lie between the middles of all pixels.
  if (ends.length === 0) return undefined
  return { ...lengthAndWidth(hullOf(ends)), heightMm: (last.slice - first.slice + 1) * spacing.slice }
}

/** The first and the last pixel of each row of the region. The others cannot lie on its hull. */
function endsOf(region: Region, { column, row }: Spacing): readonly Point2[] {
  const { x, y, width, height, inside } = pixelsOf(region)
  return Array.from({ length: height }, (_, line) => inside.subarray(line * width, (line + 1) * width)).flatMap((pixels, line) =>
    [pixels.indexOf(1), pixels.lastIndexOf(1)].flatMap((pixel): Point2[] => (pixel < 0 ? [] : [[(x + pixel + 0.5) * column, (y + line + 0.5) * row]])))
}

const bendAt = ([ax, ay]: Point2, [bx, by]: Point2, [cx, cy]: Point2) => (bx - ax) * (cy - ay) - (by - ay) * (cx - ax)

/** The corners of the convex hull, by Andrew's monotone chain. */
function hullOf(points: readonly Point2[]): readonly Point2[] {
  const sorted = points.toSorted((a, b) => a[0] - b[0] || a[1] - b[1])
  const chain = (along: readonly Point2[]) => {
    const corners: Point2[] = []
    for (const point of along) {
      while (corners.length > 1 && bendAt(corners.at(-2)!, corners.at(-1)!, point) <= 0) corners.pop()
      corners.push(point)
    }
    return corners
  }
  return [...chain(sorted), ...chain(sorted.toReversed())]
}

/** The length is the longest diameter; the width is measured at right angles to it. */
function lengthAndWidth(corners: readonly Point2[]): { majorMm: number; minorMm: number } {
  let longest: Point2 = [0, 0]
  let majorMm = 0
  for (const [index, from] of corners.entries()) {
    for (const to of corners.slice(index + 1)) {
      const length = Math.hypot(to[0] - from[0], to[1] - from[1])
      if (length <= majorMm) continue
      majorMm = length
      longest = [to[0] - from[0], to[1] - from[1]]
    }
  }
  if (majorMm === 0) return { majorMm: 0, minorMm: 0 }
  const across = corners.map(([x, y]) => (y * longest[0] - x * longest[1]) / majorMm)
  return { majorMm, minorMm: Math.max(...across) - Math.min(...across) }
}

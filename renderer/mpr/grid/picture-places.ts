/** Where the planes lie in the picture that is saved and printed. */
import type { Point, Size } from '#shared/geometry/view-place.ts'
import type { Plane } from '../../imaging/index.ts'
import { PLANES } from '../planes/mpr-cameras.ts'
import type { Layout } from './layouts.ts'

/** Between the planes, in px of the picture. */
const GAP = 8

/** One direction of the grid: a plane begins in a column or row, may span several, and has a size. */
type Part = { readonly from: number; readonly span: number; readonly size: number }

/** Each column or row is as large as its planes need. A plane that needs less than its cell lies in the middle of it. */
function arranged(count: number, parts: readonly Part[]) {
  const shareOf = ({ span, size }: Part) => (size - GAP * (span - 1)) / span
  const tracks = Array.from({ length: count }, (_, track) =>
    Math.ceil(Math.max(0, ...parts.filter(({ from, span }) => track >= from && track < from + span).map(shareOf))))
  const lengthOf = (some: readonly number[]) => some.reduce((sum, track) => sum + track + GAP, 0) - GAP
  const starts = parts.map(({ from, span, size }) => {
    const cell = tracks.slice(from, from + span)
    return lengthOf(tracks.slice(0, from)) + GAP + Math.floor((lengthOf(cell) - size) / 2)
  })
  return { length: lengthOf(tracks), starts }
}

/** Answers the size of the whole picture and the upper left corner of each plane. */
export function placesInPicture({ columns, rows, cells }: Layout, sizes: Readonly<Record<Plane, Size>>) {
  const across = arranged(columns, PLANES.map((plane) => {
    const { column: from, columnSpan: span = 1 } = cells[plane]
    return { from, span, size: sizes[plane].width }
  }))
  const down = arranged(rows, PLANES.map((plane) => {
    const { row: from, rowSpan: span = 1 } = cells[plane]
    return { from, span, size: sizes[plane].height }
  }))
  const corners = PLANES.map((plane, index): [Plane, Point] => [plane, [across.starts[index]!, down.starts[index]!]])
  return { size: { width: across.length, height: down.length }, corners: Object.fromEntries(corners) as Readonly<Record<Plane, Point>> }
}

/** Computes the volume of a stored lesion from its masks and lines, in another way than the program does. */
import type { Point2, Polygon, StoredOutline, VolumeResultRecord } from '../../shared/lesions/volume-records.ts'

/** Each pixel is divided into so many cells along one side. */
const FINE = 8

export type MeasuredStack = {
  /** The images in the order of the stack. */
  readonly uids: readonly string[]
  /** The number of rows and columns, and the side of a pixel. */
  readonly side: number
  readonly pixelMm: number
  readonly spacingMm: number
}

const isWithin = (line: Polygon, [x, y]: Point2) =>
  line.filter(([x1, y1], at) => {
    const [x0, y0] = line.at(at - 1)!
    return y0 > y !== y1 > y && x < x0 + ((y - y0) * (x1 - x0)) / (y1 - y0)
  }).length % 2 === 1

function cellsOn(outlines: readonly StoredOutline[], uid: string, side: number): Uint8Array {
  const width = side * FINE
  const cells = new Uint8Array(width * width)
  for (const { sopInstanceUID, outer, brushMaskRle } of outlines) {
    if (sopInstanceUID !== uid) continue
    if (!brushMaskRle) {
      cells.forEach((cell, at) => (cells[at] = cell | Number(isWithin(outer, [((at % width) + 0.5) / FINE, (Math.floor(at / width) + 0.5) / FINE]))))
      continue
    }
    const { x, y, width: wide, runs, resolution = 1, startsWithOne } = brushMaskRle
    const scale = FINE / resolution
    let at = 0
    runs.forEach((run, index) => {
      for (const end = at + run; at < end; at++) {
        if (index % 2 === (startsWithOne ? 1 : 0)) continue
        const left = (x + (at % wide)) * scale
        const top = (y + Math.floor(at / wide)) * scale
        for (let row = top; row < top + scale; row++) cells.fill(1, row * width + left, row * width + left + scale)
      }
    })
  }
  return cells
}

const sum = (cells: Uint8Array) => cells.reduce((count, cell) => count + cell, 0)

/** In cm³. Between two outlines the area changes evenly, unless gaps do not count. */
export function storedVolume({ outlines }: VolumeResultRecord, { uids, side, pixelMm, spacingMm }: MeasuredStack, countsGaps: boolean): number {
  const slices = uids.flatMap((uid, slice) => (outlines.some(({ sopInstanceUID }) => sopInstanceUID === uid) ? [{ slice, cells: cellsOn(outlines, uid, side) }] : []))
  let count = slices.reduce((all, { cells }) => all + sum(cells), 0)
  slices.forEach((to, index) => {
    const from = slices[index - 1]
    const between = from ? to.slice - from.slice - 1 : 0
    if (!from || !countsGaps || between === 0) return
    // The mean of the areas in between is the mean of both ends.
    count += (between * (sum(from.cells) + sum(to.cells))) / 2
  })
  return ((count / FINE ** 2) * pixelMm ** 2 * spacingMm) / 1000
}

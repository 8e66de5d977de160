/** Computes the volume of a stored lesion from its masks, in another way than the program does. */
import type { StoredOutline, VolumeResultRecord } from '../../shared/lesions/volume-records.ts'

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

function cellsOn(outlines: readonly StoredOutline[], uid: string, side: number): Uint8Array {
  const width = side * FINE
  const cells = new Uint8Array(width * width)
  for (const { sopInstanceUID, brushMaskRle } of outlines) {
    if (sopInstanceUID !== uid || !brushMaskRle) continue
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

/** Floods both slices from where they overlap, and answers how many cells that reaches on each of them. */
function goingOn(slices: readonly [Uint8Array, Uint8Array], width: number): readonly [number, number] {
  const reached = [new Uint8Array(slices[0].length), new Uint8Array(slices[1].length)] as const
  const open: number[] = []
  const visit = (layer: 0 | 1, cell: number) => {
    if (slices[layer][cell] !== 1 || reached[layer][cell] === 1) return
    reached[layer][cell] = 1
    open.push(cell * 2 + layer)
  }
  slices[0].forEach((value, cell) => value === 1 && slices[1][cell] === 1 && visit(0, cell))
  for (let next = open.pop(); next !== undefined; next = open.pop()) {
    const [layer, cell] = [(next % 2) as 0 | 1, Math.floor(next / 2)]
    visit(layer === 0 ? 1 : 0, cell)
    for (const near of [cell - 1, cell + 1, cell - width, cell + width]) visit(layer, near)
  }
  return [sum(reached[0]), sum(reached[1])]
}

const sum = (cells: Uint8Array) => cells.reduce((count, cell) => count + cell, 0)

/** In cm³. Between two outlines the area of what overlaps changes evenly, unless gaps do not count. */
export function storedVolume({ outlines }: VolumeResultRecord, { uids, side, pixelMm, spacingMm }: MeasuredStack, countsGaps: boolean): number {
  const slices = uids.flatMap((uid, slice) => (outlines.some(({ sopInstanceUID }) => sopInstanceUID === uid) ? [{ slice, cells: cellsOn(outlines, uid, side) }] : []))
  let count = slices.reduce((all, { cells }) => all + sum(cells), 0)
  slices.forEach((to, index) => {
    const from = slices[index - 1]
    const between = from ? to.slice - from.slice - 1 : 0
    if (!from || !countsGaps || between === 0) return
    const [first, last] = goingOn([from.cells, to.cells], side * FINE)
    // The areas in between change evenly, so that their mean is the mean of both ends.
    count += (between * (first + last)) / 2
  })
  return ((count / FINE ** 2) * pixelMm ** 2 * spacingMm) / 1000
}

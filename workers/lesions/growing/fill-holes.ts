import type { Cells } from '../region.ts'

const OUTSIDE = 2

/** Fills all holes of the region on its image. Cells that meet only at a corner close a ring, too. */
export function withoutHoles(cells: Cells): Cells {
  const { width, height } = cells
  const inside = cells.inside.slice()
  const found: number[] = []
  const visit = (at: number) => {
    if (inside[at] !== 0) return
    inside[at] = OUTSIDE
    found.push(at)
  }
  const last = width * (height - 1)
  for (let x = 0; x < width; x++) [x, last + x].forEach(visit)
  for (let y = 0; y < height; y++) [y * width, y * width + width - 1].forEach(visit)
  for (let at = found.pop(); at !== undefined; at = found.pop()) {
    const x = at % width
    if (x > 0) visit(at - 1)
    if (x < width - 1) visit(at + 1)
    if (at >= width) visit(at - width)
    if (at < last) visit(at + width)
  }
  return { ...cells, inside: inside.map((cell) => (cell === OUTSIDE ? 0 : 1)) }
}

import type { Cell } from '../../viewer/index.ts'
import { allCells, grid } from './grid.ts'

/**
 * Calls `follow` with each cell that exists or is made later. `follow` answers a function, which is called when the cell has
 * lost its slot. Answers the function that ends all this.
 */
export function followCells(follow: (cell: Cell) => () => void): () => void {
  const ends = new Map<Cell, () => void>()
  const update = (cells: readonly Cell[]) => {
    for (const [cell, end] of ends) {
      if (cells.includes(cell)) continue
      ends.delete(cell)
      end()
    }
    for (const cell of cells) if (!ends.has(cell)) ends.set(cell, follow(cell))
  }
  update(allCells())
  const unfollow = grid.subscribe((state) => update(allCells(state)))
  return () => {
    unfollow()
    update([])
  }
}

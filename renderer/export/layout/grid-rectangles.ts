/** Computes where each cell lies in a picture of the whole grid. */
type Size = { readonly width: number; readonly height: number }
export type Rectangle = Size & { readonly left: number; readonly top: number }

type GridPicture = Size & { readonly cells: readonly Rectangle[] }

const GAP_PX = 4

const lengthsOf = (count: number, lengthAt: (index: number) => readonly number[]) =>
  Array.from({ length: count }, (_, index) => Math.max(...lengthAt(index)))

/**
 * Lays out the cells row by row. A column is as wide as its widest cell, and a row as high as its highest. All edges
 * lie on whole pixels.
 */
export function gridRectangles(sizes: readonly (Size | undefined)[], columns: number, scale: number): GridPicture {
  const rows = Math.ceil(sizes.length / columns)
  // An empty cell has no size of its own here. On screen it is as large as the others.
  const known = sizes.find((size) => size !== undefined) ?? { width: 480, height: 480 }
  const cells = sizes.map((size = known) => size)
  const widths = lengthsOf(columns, (column) => cells.filter((_, slot) => slot % columns === column).map(({ width }) => width))
  const heights = lengthsOf(rows, (row) => cells.slice(row * columns, (row + 1) * columns).map(({ height }) => height))
  const edges = (lengths: readonly number[]) => {
    const starts = lengths.map((_, index) => lengths.slice(0, index).reduce((sum, length) => sum + length + GAP_PX, 0))
    return lengths.map((length, index) => [Math.round(starts[index]! * scale), Math.max(1, Math.round((starts[index]! + length) * scale))] as const)
  }
  const [across, down] = [edges(widths), edges(heights)]
  return {
    width: across.at(-1)![1],
    height: down.at(-1)![1],
    cells: cells.map((_, slot) => {
      const [[left, right], [top, bottom]] = [across[slot % columns]!, down[Math.floor(slot / columns)]!]
      return { left, top, width: right - left, height: bottom - top }
    }),
  }
}

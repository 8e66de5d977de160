import { expect, test } from 'vitest'
import type { LayoutPreset } from '#shared/windows/window-records.ts'
import { shownSlots, slotOrderIn, type Grid } from './grid-layout.ts'

type Step = readonly [layout: LayoutPreset, activeSlot: number, shown: readonly number[]]

/** In each step the user makes a cell active and then chooses a layout. */
test.each<[string, LayoutPreset, readonly Step[]]>([
  ['a single cell is the active one', '2x1', [['1x1', 1, [1]], ['2x1', 1, [0, 1]]]],
  ['the active cell takes the last place', '2x2', [['2x1', 3, [0, 3]], ['1x3', 0, [0, 1, 3]], ['2x2', 1, [0, 1, 2, 3]]]],
  ['the way back leads through the same cells', '2x2', [['2x1', 3, [0, 3]], ['1x1', 0, [0]], ['2x1', 0, [0, 3]], ['1x1', 3, [3]], ['2x1', 3, [0, 3]], ['2x2', 3, [0, 1, 2, 3]], ['2x1', 1, [0, 1]]]],
  ['the cells of three are there again', '1x3', [['1x1', 2, [2]], ['2x1', 2, [0, 2]], ['1x3', 0, [0, 1, 2]]]],
  ['what is in sight stays there', '2x2', [['1x3', 1, [0, 1, 2]], ['2x1', 1, [0, 1]], ['2x2', 1, [0, 1, 2, 3]]]],
])('%s', (_, first, steps) => {
  let grid: Pick<Grid, 'layoutPreset' | 'slotOrder'> = { layoutPreset: first, slotOrder: [0, 1, 2, 3] }
  for (const [layoutPreset, activeSlot, shown] of steps) {
    expect(shownSlots(grid)).toContain(activeSlot)
    grid = { layoutPreset, slotOrder: slotOrderIn(layoutPreset, { ...grid, activeSlot }) }
    expect(shownSlots(grid)).toEqual(shown)
  }
})

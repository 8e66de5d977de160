import type { LayoutPreset } from '#shared/windows/window-records.ts'

/** How the cells of each layout lie. Slots are counted row by row. */
export const LAYOUTS: Readonly<Record<LayoutPreset, { readonly columns: number; readonly rows: number }>> = {
  '1x1': { columns: 1, rows: 1 },
  '2x1': { columns: 2, rows: 1 },
  '2x2': { columns: 2, rows: 2 },
  '1x3': { columns: 3, rows: 1 },
}

/** A layout shows the cells of this many slots. */
export const visibleSlotCount = (layout: LayoutPreset): number => LAYOUTS[layout].columns * LAYOUTS[layout].rows

export const MAX_VIEWPORT_SLOTS = Math.max(...(Object.keys(LAYOUTS) as LayoutPreset[]).map(visibleSlotCount))

/** How many cells the window shows side by side, and which of them is active. */
export type Grid = {
  readonly layoutPreset: LayoutPreset
  /** All slots. Those for which the layout has no room are the last ones. */
  readonly slotOrder: readonly number[]
  /** The slot of the active cell. The layout always shows it. */
  readonly activeSlot: number
  /** Set while an export goes through the slices of the active cell. The cell takes no input then, and no other cell follows it. */
  readonly isExporting: boolean
}

/** The slots whose cells are on screen, as they stand there: row by row. */
export const shownSlots = ({ layoutPreset, slotOrder }: Pick<Grid, 'layoutPreset' | 'slotOrder'>): readonly number[] =>
  slotOrder.slice(0, visibleSlotCount(layoutPreset)).toSorted((a, b) => a - b)

/**
 * The order of the slots in another layout. A smaller one keeps the active cell in sight, if need be in place of the last of the others.
 * No cell leaves its slot, so that all are where they were when a larger layout has room for them again.
 */
export function slotOrderIn(layout: LayoutPreset, { slotOrder, activeSlot }: Pick<Grid, 'slotOrder' | 'activeSlot'>): readonly number[] {
  const last = visibleSlotCount(layout) - 1
  // From all of them, the next smaller layout takes the first ones again.
  if (last === slotOrder.length - 1) return slotOrder.toSorted((a, b) => a - b)
  return slotOrder.indexOf(activeSlot) <= last ? slotOrder : slotOrder.filter((slot) => slot !== activeSlot).toSpliced(last, 0, activeSlot)
}

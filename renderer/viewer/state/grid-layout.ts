import type { LayoutPreset } from '#shared/windows/window-records.ts'

/** How the cells of each layout lie. Slots are counted row by row. */
export const LAYOUTS: Readonly<Record<LayoutPreset, { readonly columns: number; readonly rows: number }>> = {
  '1x1': { columns: 1, rows: 1 },
  '2x1': { columns: 2, rows: 1 },
  '2x2': { columns: 2, rows: 2 },
  '1x3': { columns: 3, rows: 1 },
}

/** A layout shows this many slots, beginning with the first. */
export const visibleSlotCount = (layout: LayoutPreset): number => LAYOUTS[layout].columns * LAYOUTS[layout].rows

export const MAX_VIEWPORT_SLOTS = Math.max(...(Object.keys(LAYOUTS) as LayoutPreset[]).map(visibleSlotCount))

/** How many cells the window shows side by side, and which of them is active. */
export type Grid = {
  readonly layoutPreset: LayoutPreset
  /** The slot of the active cell. The layout always shows it. */
  readonly activeSlot: number
  /** Set while an export goes through the slices of the active cell. The cell takes no input then, and no other cell follows it. */
  readonly isExporting: boolean
}

import type { LayoutPreset } from '#shared/windows/window-records.ts'

export const MAX_VIEWPORT_SLOTS = 4

/** How the cells of the window stand beside each other. */
export type Grid = {
  readonly layoutPreset: LayoutPreset
  /** Always one that the layout shows. */
  readonly activeSlot: number
  /** An export goes through the slices of the active cell: the user's hand is kept off, and the other cells stay. */
  readonly isExporting: boolean
}

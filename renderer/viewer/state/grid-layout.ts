import type { LayoutPreset } from '#shared/windows/window-records.ts'

export const MAX_VIEWPORT_SLOTS = 4

/** How many cells the window shows side by side, and which of them is active. */
export type Grid = {
  readonly layoutPreset: LayoutPreset
  /** The slot of the active cell. The layout always shows it. */
  readonly activeSlot: number
  /** Set while an export goes through the slices of the active cell. The cell takes no input then, and no other cell follows it. */
  readonly isExporting: boolean
}

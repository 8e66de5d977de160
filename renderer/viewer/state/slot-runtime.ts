/**
 * The live slice and window of each grid slot. They change continuously while the user scrolls, so
 * they live outside the component tree; only the main window writes them.
 */
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { VoiWindow } from '#shared/window-records.ts'
import type { KeptView } from '../../imaging/index.ts'

export const MAX_VIEWPORT_SLOTS = 4

export type SlotViewportRuntime = {
  /** 1-based; 0 = unset. */
  readonly sliceIndex: number
  readonly sliceTotal: number
  readonly voi: VoiWindow | null
  /** How the series was last looked at when its cell went, with the layout or for an advanced window. */
  readonly left?: { readonly seriesInstanceUID: string; readonly view: KeptView }
}

export const EMPTY_SLOT_RUNTIME: SlotViewportRuntime = { sliceIndex: 0, sliceTotal: 0, voi: null }

const slots: readonly StoreApi<SlotViewportRuntime>[] = Array.from({ length: MAX_VIEWPORT_SLOTS }, () =>
  createStore(() => EMPTY_SLOT_RUNTIME),
)

/** The store of one slot: `getState`, `setState` and `subscribe`. */
export function slotRuntime(slot: number): StoreApi<SlotViewportRuntime> {
  const store = slots[slot]
  if (!store) throw new RangeError(`No viewport slot ${slot}`)
  return store
}

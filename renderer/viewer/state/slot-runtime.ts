/**
 * What each slot of the grid shows at this very frame. It changes as fast as the hand moves, so the component tree never
 * renders on it: a control that shows it subscribes and writes its own element. It outlives the cell, so that the user
 * finds a series as it was left, after another layout, an advanced window, lost graphics or another phase.
 */
import { createStore, type StoreApi } from 'zustand/vanilla'
import { parentSeriesUid } from '#shared/studies/series-queries.ts'
import type { VoiWindow } from '#shared/windows/window-records.ts'
import type { Plane, Presentation, ReformatView } from '../../imaging/index.ts'
import { DEFAULT_TOOL, type ToolId } from '../../tools/index.ts'
import type { LoadedPresentation } from './presentations.ts'
import type { ChosenWindow } from './chosen-window.ts'
import type { SliceInfo } from './slice-info.ts'

export const MAX_VIEWPORT_SLOTS = 4

export type SlicePosition = {
  /** 1-based; 0 while there is none. */
  readonly sliceIndex: number
  readonly sliceTotal: number
}

export type LiveImage = SlicePosition & {
  readonly sliceInfo: SliceInfo
  readonly voi: VoiWindow | null
}

type RebuiltImage = LiveImage & {
  /** It does not stand in its cell as it did at first. */
  readonly isMoved?: boolean
}

/** A plane that the user has chosen to see instead of the acquired images. Its view is known once he has seen it. */
export type PlaneChoice = { readonly plane: Plane; readonly view?: ReformatView }

export type SlotViewportRuntime = LiveImage & {
  /** Whose all this is: a cell that is being replaced may still speak. */
  readonly seriesUID: string | null
  /** Of the acquired images. */
  readonly presentation?: Presentation
  readonly chosenWindow?: ChosenWindow
  readonly tool: ToolId
  /** Saved ways of looking at the acquired image on screen, and the one that it is shown in. */
  readonly saved: SavedPresentations
  /** The rebuilt plane on screen; the rest tells of the acquired images, which come back at their slice. */
  readonly rebuilt: RebuiltImage | null
  readonly planeChoice: PlaneChoice | null
}

type SavedPresentations = { readonly matching: readonly LoadedPresentation[]; readonly shown?: LoadedPresentation }

const NOTHING_SAVED: SavedPresentations = { matching: [] }

const EMPTY_SLOT_RUNTIME: SlotViewportRuntime = {
  seriesUID: null, sliceIndex: 0, sliceTotal: 0, sliceInfo: {}, voi: null, tool: DEFAULT_TOOL, saved: NOTHING_SAVED, rebuilt: null,
  planeChoice: null,
}

const slots: readonly StoreApi<SlotViewportRuntime>[] = Array.from({ length: MAX_VIEWPORT_SLOTS }, () =>
  createStore(() => EMPTY_SLOT_RUNTIME),
)

/** The store of one slot: `getState`, `setState` and `subscribe`. */
export function slotRuntime(slot: number): StoreApi<SlotViewportRuntime> {
  const store = slots[slot]
  if (!store) throw new RangeError(`No viewport slot ${slot}`)
  return store
}

/** The phases of a series share everything but their images: zoomed in on the heart, the user steps through its beat. */
export function runtimeOfSeries(before: SlotViewportRuntime, seriesUID: string | null, sliceIndex: number): SlotViewportRuntime {
  const isSame = seriesUID !== null && before.seriesUID !== null && parentSeriesUid(seriesUID) === parentSeriesUid(before.seriesUID)
  return { ...(isSame ? before : EMPTY_SLOT_RUNTIME), seriesUID, sliceIndex }
}

/** Another series takes the slot, from this 1-based slice on, or from its first. */
export function beginSeries(slot: number, seriesUID: string | null, sliceIndex = 0): void {
  slotRuntime(slot).setState((before) => runtimeOfSeries(before, seriesUID, sliceIndex), true)
}

/** A store that is only read; a store with more fields serves as well. */
export type Live<T> = Pick<StoreApi<T>, 'getState' | 'getInitialState' | 'subscribe'>

/** The images that the slot shows, acquired or rebuilt. */
export function liveImageOf(slot: number): Live<LiveImage> {
  const { getState, getInitialState, subscribe } = slotRuntime(slot)
  const onScreen = (runtime: SlotViewportRuntime) => runtime.rebuilt ?? runtime
  return {
    getState: () => onScreen(getState()),
    getInitialState,
    subscribe: (listener) => subscribe((now, before) => listener(onScreen(now), onScreen(before))),
  }
}

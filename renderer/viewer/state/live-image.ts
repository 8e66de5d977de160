/**
 * What is on screen in one cell at this very frame. It changes as fast as the hand moves, so the component tree never
 * renders on it: a control that shows it subscribes and writes its own element.
 */
import type { StoreApi } from 'zustand/vanilla'
import type { VoiWindow } from '#shared/window-records.ts'
import type { SliceInfo } from './slice-info.ts'

export type SlicePosition = {
  /** 1-based; 0 while there is none. */
  readonly sliceIndex: number
  readonly sliceTotal: number
}

export type LiveImage = SlicePosition & {
  readonly sliceInfo: SliceInfo
  readonly voi: VoiWindow | null
}

export const NO_IMAGE: LiveImage = { sliceIndex: 0, sliceTotal: 0, sliceInfo: {}, voi: null }

/** A store that is only read; a store with more fields serves as well. */
export type Live<T> = Pick<StoreApi<T>, 'getState' | 'getInitialState' | 'subscribe'>

/**
 * What one cell of the grid shows right now. Slice and window change as fast as the hand moves, so the component
 * tree never renders on them: controls that show them subscribe and write their own element.
 */
import { createStore, type StoreApi } from 'zustand/vanilla'
import { DEFAULT_PRIMARY_TOOL } from '../imaging/index.ts'
import type { VoiWindow } from '#shared/window-records.ts'

export type Plane = 'axial' | 'sagittal' | 'coronal'

export type CellState = {
  /** 1-based; 0 while there is none. */
  readonly sliceIndex: number
  /** Frames that the series has, whether they are loaded yet or not. */
  readonly sliceTotal: number
  readonly imageId: string | undefined
  readonly voi: VoiWindow | null
  readonly inverted: boolean
  /** Window or camera differ from those the series was first shown with. */
  readonly viewModified: boolean
  readonly activeTool: string
  /** The rebuilt plane shown in place of the series' own images. */
  readonly reformatPlane: Plane | null
  readonly reformatLoading: boolean
  readonly warning: CellWarning | null
  /** Images that could not be read or decoded, and are left out. */
  readonly failedSlices: number
}

/** Keys of the viewer's messages under `viewport.` */
export type CellWarning = 'measurementWarning' | 'reformatCacheExceeded' | 'reformatFailed'

export const EMPTY_CELL: CellState = {
  sliceIndex: 0,
  sliceTotal: 0,
  imageId: undefined,
  voi: null,
  inverted: false,
  viewModified: false,
  activeTool: DEFAULT_PRIMARY_TOOL,
  reformatPlane: null,
  reformatLoading: false,
  warning: null,
  failedSlices: 0,
}

export type CellStore = StoreApi<CellState>

export function createCellStore(): CellStore {
  return createStore(() => EMPTY_CELL)
}

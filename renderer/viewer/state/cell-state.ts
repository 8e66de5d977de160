/**
 * What a cell shows at this very frame. It changes as fast as the hand moves, so the component tree never renders on it:
 * a control that shows it subscribes and writes its own element.
 */
import { createStore } from 'zustand/vanilla'
import type { VoiWindow } from '#shared/windows/window-records.ts'
import type { Plane, Presentation, ReformatView } from '../../imaging/index.ts'
import type { LoadedPresentation } from './presentations.ts'
import type { ChosenWindow } from './chosen-window.ts'
import type { Live } from './live.ts'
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

type RebuiltImage = LiveImage & {
  /** It does not stand in its cell as it did at first. */
  readonly isMoved?: boolean
}

/** A plane that the user has chosen to see instead of the acquired images. Its view is known once he has seen it. */
export type PlaneChoice = { readonly plane: Plane; readonly view?: ReformatView }

export type CellState = LiveImage & {
  /** Of the acquired images. */
  readonly presentation?: Presentation
  readonly chosenWindow?: ChosenWindow
  /** Saved ways of looking at the acquired image on screen, and the one that it is shown in. */
  readonly saved: { readonly matching: readonly LoadedPresentation[]; readonly shown?: LoadedPresentation }
  /** The rebuilt plane on screen; the rest tells of the acquired images, which come back at their slice. */
  readonly rebuilt: RebuiltImage | null
  readonly planeChoice: PlaneChoice | null
}

export const NOTHING_SHOWN: CellState = { sliceIndex: 0, sliceTotal: 0, sliceInfo: {}, voi: null, saved: { matching: [] }, rebuilt: null, planeChoice: null }

/** For who shows what there is of a cell, where there is none. */
export const NO_IMAGE: Live<LiveImage> = createStore(() => NOTHING_SHOWN)

/** The images that the cell shows, acquired or rebuilt. */
export const imageOnScreen = (state: CellState): LiveImage => state.rebuilt ?? state

/**
 * What a cell shows right now. This changes with each movement of the hand, too often for React to render. A control that
 * shows such a value subscribes to it and writes it into the page itself.
 */
import { createStore } from 'zustand/vanilla'
import type { PictureSides } from '#shared/geometry/body-planes.ts'
import type { VoiWindow } from '#shared/windows/window-records.ts'
import type { ImageId, Plane, Presentation, ReformatView } from '../../imaging/index.ts'
import type { LoadedPresentation } from './presentations.ts'
import type { ChosenWindow } from './chosen-window.ts'
import type { ListedSeries } from './listed-series.ts'
import type { Live } from './live.ts'
import type { SliceInfo } from './slice-info.ts'

/** These numbers are for people to read. Whoever wants to lead a cell somewhere names an image or a place in the patient. */
export type SlicePosition = {
  /** Slices count from 1. The number is 0 while no slice is on screen. */
  readonly sliceIndex: number
  readonly sliceTotal: number
}

export type LiveImage = SlicePosition & {
  /** The acquired image on screen. Absent on a rebuilt plane, whose slices are no images of their own. */
  readonly imageId?: ImageId
  readonly sliceInfo: SliceInfo
  readonly voi: VoiWindow | null
}

type RebuiltImage = LiveImage & {
  readonly imageId?: undefined
  /** Whether the user has zoomed or moved the plane. */
  readonly isMoved?: boolean
}

/** The plane that the user has chosen instead of the acquired images. `view` says how he left it, and is absent at first. */
export type PlaneChoice = { readonly plane: Plane; readonly view?: ReformatView }

export type CellState = LiveImage & {
  /** How the user has left the acquired images. */
  readonly presentation?: Presentation
  readonly chosenWindow?: ChosenWindow
  /** The window that the user has entered last, with all its decimals. */
  readonly typedWindow?: VoiWindow
  /** The saved presentations of the acquired image on screen, and the one that is switched on. */
  readonly saved: { readonly matching: readonly LoadedPresentation[]; readonly shown?: LoadedPresentation }
  /** What the rebuilt plane on screen shows, if there is one. The fields of an image keep how the acquired ones were left. */
  readonly rebuilt: RebuiltImage | null
  readonly planeChoice: PlaneChoice | null
  /** The sides of the patient at the edges of the picture on screen, be it an acquired image or not. Absent where the file tells none. */
  readonly sides?: PictureSides | undefined
  /** Whether the picture on screen is mirrored without any sides that would tell. */
  readonly isMirrored: boolean
  /** The series of the picture on screen. Until the next phase has been drawn, that is still the last one. Absent before the first picture. */
  readonly pictured?: Live<ListedSeries> | undefined
}

/** All that the state says of the picture on screen, while there is none. */
export const NO_PICTURE = {
  sliceIndex: 0, sliceTotal: 0, sliceInfo: {}, voi: null, saved: { matching: [] }, rebuilt: null, sides: undefined, isMirrored: false, pictured: undefined,
} as const satisfies Partial<CellState>

export const NOTHING_SHOWN: CellState = { ...NO_PICTURE, planeChoice: null }

/** Stands for the image of a cell where there is no cell. */
export const NO_IMAGE: Live<LiveImage> = createStore(() => NOTHING_SHOWN)

/** Slice and window on screen, be it of an acquired image or of a rebuilt plane. */
export const imageOnScreen = (state: CellState): LiveImage => state.rebuilt ?? state

/** Finds the saved presentations of the image on screen, and shows the image as one of them says if the user wants it. */
import type { StoreApi } from 'zustand/vanilla'
import { flipped, frameIndexOf, headerOfImage, stackView } from '../../imaging/index.ts'
import { endAll } from '../../ui/index.ts'
import {
  matchingPresentations, preferredPresentation, presentationChoice, presentations, switchPresentationOff, type LoadedPresentation,
} from '../state/presentations.ts'
import type { CellState } from '../state/cell-state.ts'
import type { Grid } from '../state/grid-layout.ts'
import type { ListedSeries } from '../state/listed-series.ts'
import type { Live } from '../state/live.ts'
import type { CellLook } from './cell-look.ts'

export type CellSaved = {
  /** Call when another image has come on screen, or a rebuilt plane. */
  update(): void
  /** Follows the user's choice of a presentation. Answers the function that ends it. */
  follow(): () => void
}

const NONE: readonly LoadedPresentation[] = []

type SavedCell = {
  readonly slot: number
  readonly viewportId: string
  readonly seriesUID: string
  readonly listed: Live<ListedSeries>
  readonly grid: Live<Grid>
  readonly state: StoreApi<CellState>
  readonly look: CellLook
  readonly element: Live<HTMLDivElement | null>
  /** False until the first image is on screen. */
  isReady(): boolean
}

export function createCellSaved(cell: SavedCell): CellSaved {
  function matching(): readonly LoadedPresentation[] {
    const all = presentations.getState().get(cell.listed.getState().study.key)
    // A rebuilt plane has the user's window and not a saved one, also while it is still being made.
    const imageId = all?.length && !cell.state.getState().planeChoice ? stackView(cell.viewportId)?.imageId() : undefined
    const { SeriesInstanceUID, SOPInstanceUID, Columns, Rows, PhotometricInterpretation } = (imageId && headerOfImage(imageId)) || {}
    if (!all || !imageId || !SeriesInstanceUID || !SOPInstanceUID) return NONE
    return matchingPresentations(all, {
      seriesInstanceUID: String(SeriesInstanceUID), sopInstanceUID: String(SOPInstanceUID), frame: frameIndexOf(imageId) + 1,
      columns: Number(Columns), rows: Number(Rows), isInverted: PhotometricInterpretation === 'MONOCHROME1',
    })
  }

  /** Writes into the page how the image is turned: rotated clockwise by so many degrees, and then mirrored or not. */
  function noteOrientation(): void {
    const [element, orientation] = [cell.element.getState(), stackView(cell.viewportId)?.presentation()]
    if (!element || !orientation) return
    const { rotation } = orientation.mirrored ? flipped(orientation, 'horizontal') : orientation
    element.dataset.presentationRotation = String(Math.round(rotation))
    element.dataset.presentationFlip = orientation.mirrored ? '1' : '0'
  }

  function update(): void {
    if (!cell.isReady()) return
    const found = matching()
    const { shownFor, filePath } = presentationChoice.getState()
    // Only the active cell shows its image as a saved presentation says.
    const isWanted = cell.grid.getState().activeSlot === cell.slot && shownFor !== null
    const shown = isWanted && shownFor === cell.seriesUID ? preferredPresentation(found, filePath) : undefined
    const before = cell.state.getState().saved
    const isSame = found.length === before.matching.length && found.every((each, at) => each === before.matching[at])
    if (!isSame || shown !== before.shown) cell.state.setState({ saved: { matching: isSame ? before.matching : found, shown } })
    cell.look.showSaved(shown)
    if (shown !== before.shown) noteOrientation()
    // The user has gone on to an image without a presentation. If he comes back later, the picture must not change by itself.
    if (isWanted && !shown) switchPresentationOff()
  }

  return {
    update,
    follow: () => endAll([presentations, presentationChoice, cell.grid].map((store: Live<unknown>) => store.subscribe(update))),
  }
}

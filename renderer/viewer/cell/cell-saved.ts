/** Which saved presentations are about the image on screen, and the one that the user sees it in. */
import type { StoreApi } from 'zustand/vanilla'
import { frameIndexOf, headerOfImage, stackView } from '../../imaging/index.ts'
import { endAll } from '../../ui/index.ts'
import {
  matchingPresentations, preferredPresentation, presentationChoice, presentations, switchPresentationOff, type LoadedPresentation,
} from '../state/presentations.ts'
import type { CellState } from '../state/cell-state.ts'
import type { Grid } from '../state/grid.ts'
import type { ListedSeries } from '../state/listed-series.ts'
import type { Live } from '../state/live.ts'
import type { CellLook } from './cell-look.ts'

export type CellSaved = {
  /** Another image is on screen, or none that was acquired. */
  update(): void
  /** Answers the function that ends it. */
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
  /** False until the first image is there: nothing can be said before. */
  isReady(): boolean
  /** Not so while a rebuilt plane is shown, or about to be: that one is to have the user's window. */
  showsOwnImages(): boolean
}

export function createCellSaved(cell: SavedCell): CellSaved {
  function matching(): readonly LoadedPresentation[] {
    const all = presentations.getState().get(cell.listed.getState().study.studyInstanceUID)
    const imageId = all?.length && cell.showsOwnImages() ? stackView(cell.viewportId)?.imageId() : undefined
    const { SeriesInstanceUID, SOPInstanceUID, Columns, Rows, PhotometricInterpretation } = (imageId && headerOfImage(imageId)) || {}
    if (!all || !imageId || !SeriesInstanceUID || !SOPInstanceUID) return NONE
    return matchingPresentations(all, {
      seriesInstanceUID: String(SeriesInstanceUID), sopInstanceUID: String(SOPInstanceUID), frame: frameIndexOf(imageId) + 1,
      columns: Number(Columns), rows: Number(Rows), isInverted: PhotometricInterpretation === 'MONOCHROME1',
    })
  }

  function update(): void {
    if (!cell.isReady()) return
    const found = matching()
    const { shownFor, filePath } = presentationChoice.getState()
    // Only the active cell shows one.
    const isWanted = cell.grid.getState().activeSlot === cell.slot && shownFor !== null
    const shown = isWanted && shownFor === cell.seriesUID ? preferredPresentation(found, filePath) : undefined
    const before = cell.state.getState().saved
    const isSame = found.length === before.matching.length && found.every((each, at) => each === before.matching[at])
    if (!isSame || shown !== before.shown) cell.state.setState({ saved: { matching: isSame ? before.matching : found, shown } })
    cell.look.wear(shown)
    // The user has gone on to something else. Coming back by chance must not change the picture again.
    if (isWanted && !shown) switchPresentationOff()
  }

  return {
    update,
    follow: () => endAll([presentations, presentationChoice, cell.grid].map((store: Live<unknown>) => store.subscribe(update))),
  }
}

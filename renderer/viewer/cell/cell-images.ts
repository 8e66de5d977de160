/**
 * Shows the acquired images of a series in its cell, or a plane that is rebuilt from them. Until these are there, a still
 * picture covers the cell.
 */
import type { StoreApi } from 'zustand/vanilla'
import { attachViewportTools, cellView, plainPicture } from '../../imaging/index.ts'
import type { LoadingCell } from '../loading/load-steps.ts'
import type { SeriesLoad } from '../loading/series-load.ts'
import { createSeriesLoader, type SeriesLoader } from '../loading/series-loader.ts'
import { untilPainted } from '../loading/until-painted.ts'
import { NO_PICTURE, type CellState } from '../state/cell-state.ts'
import type { ListedSeries } from '../state/listed-series.ts'
import type { Live } from '../state/live.ts'
import { presentationChoice } from '../state/presentations.ts'
import { pause } from '../../ui/index.ts'
import type { CellLook } from './cell-look.ts'
import { createCellReformat, type CellReformat } from './cell-reformat.ts'
import type { ImageNotes } from './image-notes.ts'
import { createStillPicture, type LeftPicture } from './still-picture.ts'

/** The first image does not wait longer than this for the ones that tell its window. */
const LONGEST_PREPARATION_MS = 500

type CellImages = {
  readonly loader: SeriesLoader
  readonly reformat: CellReformat
  /** Loads the series into the cell's element. It begins where the cell was led or, failing that, where the user was. */
  begin(): void
  /** Must be called before the element is first painted. Answers a function to call when the element is removed. */
  takeOver(element: HTMLElement): () => void
}

type CellWithImages = Pick<LoadingCell, 'viewportId' | 'seriesUID' | 'isOnDisc' | 'instances' | 'isGrowing' | 'onProgress' | 'onFilled' | 'onOpened' | 'onGivenUp'> & {
  readonly listed: Live<ListedSeries>
  readonly load: StoreApi<SeriesLoad>
  readonly state: StoreApi<CellState>
  readonly element: Live<HTMLDivElement | null>
  readonly look: CellLook
  readonly notes: ImageNotes
  readonly left: LeftPicture
  /** Called when the viewport has new tools, which do not know yet what the user has chosen in this cell. */
  onNewTools(): void
}

export function createCellImages({ listed, load, state, element, look, notes, left, onNewTools, onOpened, onGivenUp, ...cell }: CellWithImages): CellImages {
  const { viewportId, seriesUID, instances } = cell
  const still = createStillPicture(viewportId, left, () => state.setState({ pictured: listed }))

  const loader = createSeriesLoader({
    ...cell,
    async onRead(imageId) {
      // A disc is read in the host's own order, so the wait would be in vain.
      if (!cell.isOnDisc) await Promise.race([look.prepare(imageId), pause(LONGEST_PREPARATION_MS)])
      // The first image is painted at once, because the viewport takes several times as long. This picture can be neither
      // rotated nor zoomed, so an image that the user has left like that waits for the viewport.
      const range = presentationChoice.getState().shownFor === seriesUID ? undefined : look.firstRange(imageId)
      const picture = range && plainPicture(imageId, range)
      const host = element.getState()
      if (!host || !picture || still.isHeld()) return
      still.show(host, picture)
      state.setState({ pictured: listed })
      await untilPainted()
    },
    onOpened() {
      look.open()
      const isPlaneComing = reformat.resume()
      // If a plane is coming back, its picture stays on top until the plane's own viewport is there, with tools.
      if (!isPlaneComing || !state.getState().rebuilt) {
        attachViewportTools(viewportId)
        onNewTools()
        state.setState({ rebuilt: null })
        void still.letGo()
      }
      if (!isPlaneComing) reformat.freeMemory()
      onOpened()
    },
    onPosition: notes.image,
    onGivenUp() {
      // The last phase of the series has left its figures. They must not stand around the message.
      state.setState(NO_PICTURE)
      still.drop()
      onGivenUp()
    },
  }, load)

  function begin(): void {
    const host = element.getState()
    if (!host) return
    still.hold(host)
    reformat.end()
    loader.begin(host, state.getState().imageId)
  }

  const reformat = createCellReformat({
    viewportId,
    seriesUID,
    state,
    look,
    element,
    instances,
    showOwnImages: begin,
    onReplace: still.hold,
    untilDrawn: still.gone,
    onShown() {
      void still.letGo()
      notes.rebuiltSlice()
      const range = cellView(viewportId)?.range()
      if (range) notes.window(range)
      // Nobody has noted how the plane was presented, or what the user has changed of that, while it was being drawn.
      look.noteChange()
      reformat.noteView()
      onNewTools()
    },
  })

  return { loader, reformat, begin, takeOver: still.takeOver }
}

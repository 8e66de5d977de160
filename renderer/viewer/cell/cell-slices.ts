import type { StoreApi } from 'zustand/vanilla'
import { cellView } from '../../imaging/index.ts'
import type { CineStack } from '../cine/cine-player.ts'
import type { SeriesLoader } from '../loading/series-loader.ts'
import type { CellState } from '../state/cell-state.ts'
import type { Live } from '../state/live.ts'
import type { CellReformat } from './cell-reformat.ts'

/** The ways from one slice to another, be it of the series' own images or of a rebuilt plane. */
export type CellSlices = {
  /** 1-based, of what is on screen. */
  showSlice(sliceIndex: number): void
  /** 0-based, of the series' own images: a rebuilt plane is left for it. */
  showAcquiredSlice(index: number): void
  /** The slice asked for last, whose image may still be on its way: steps go on from there. */
  aimedSlice(): number
}

type SlicedCell = {
  readonly viewportId: string
  readonly state: StoreApi<CellState>
  readonly element: Live<HTMLDivElement | null>
  readonly loader: SeriesLoader
  readonly reformat: CellReformat
}

export function createCellSlices({ viewportId, state, element, loader, reformat }: SlicedCell): CellSlices & { readonly clip: CineStack } {
  const position = () => {
    const slice = loader.state.getState().phase === 'ready' ? cellView(viewportId)?.slice() : undefined
    return { index: slice?.aimed ?? 0, total: slice?.total ?? 0 }
  }
  return {
    showSlice(slice) {
      const view = cellView(viewportId)
      if (view?.isRebuilt) void view.showSlice(slice - 1)
      else if (reformat.state.getState().plane === null) void loader.showSlice(slice - 1)
    },
    showAcquiredSlice(index) {
      const { plane, loading } = reformat.state.getState()
      // Also a plane that is still being made would come in its way.
      if (element.getState() && plane === null && !loading) return void loader.showSlice(index)
      state.setState({ sliceIndex: index + 1 })
      reformat.leave()
    },
    aimedSlice: () => position().index + 1,
    clip: {
      position,
      async show(index) {
        await cellView(viewportId)?.showSlice(index)
        await cellView(viewportId)?.draw()
      },
    },
  }
}

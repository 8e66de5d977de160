import type { StoreApi } from 'zustand/vanilla'
import { cellView } from '../../imaging/index.ts'
import type { CineStack } from '../cine/cine-player.ts'
import { clipsOf } from '../cine/clips.ts'
import type { SeriesLoader } from '../loading/series-loader.ts'
import type { CellState } from '../state/cell-state.ts'
import type { Live } from '../state/live.ts'
import type { CellReformat } from './cell-reformat.ts'

/** Goes from one slice to another, among the acquired images or in a rebuilt plane. */
export type CellSlices = {
  /** Shows a slice of the acquired images or of the rebuilt plane, whichever is on screen. Slices count from 1 here. */
  showSlice(sliceIndex: number): void
  /** Shows an acquired image, even if a rebuilt plane is on screen. The index counts from 0. */
  showAcquiredSlice(index: number): void
  /** The slice that was asked for last, counted from 1. Its image may still be loading. The next step goes on from there. */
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
  /** Where the clip that plays begins in the stack, and how many images it has. */
  const clipNow = () => {
    const { index, total } = position()
    const ofSeries = cellView(viewportId)?.isRebuilt ? undefined : clipsOf(loader.state.getState().frames)[index]
    return { first: 0, total, ...ofSeries, index }
  }
  return {
    showSlice(slice) {
      const view = cellView(viewportId)
      if (view?.isRebuilt) void view.showSlice(slice - 1)
      else if (reformat.state.getState().plane === null) void loader.showSlice(slice - 1)
    },
    showAcquiredSlice(index) {
      const { plane, loading } = reformat.state.getState()
      // A plane that is still being made must be given up too, or it would soon cover the image.
      if (element.getState() && plane === null && !loading) return void loader.showSlice(index)
      state.setState({ sliceIndex: index + 1 })
      reformat.leave()
    },
    aimedSlice: () => position().index + 1,
    clip: {
      position() {
        const { first, index, total } = clipNow()
        return { index: index - first, total }
      },
      async show(index) {
        await cellView(viewportId)?.showSlice(clipNow().first + index)
        await cellView(viewportId)?.draw()
      },
    },
  }
}

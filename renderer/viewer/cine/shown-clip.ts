/** What cine plays in a cell: the film to which the image on screen belongs, or all slices of what the cell shows. */
import type { StoreApi } from 'zustand/vanilla'
import { cellView } from '../../imaging/index.ts'
import type { SeriesLoad } from '../loading/series-load.ts'
import type { CineStack } from './cine-player.ts'
import { clipsOf } from './clips.ts'

export function createShownClip(viewportId: string, load: StoreApi<SeriesLoad>): CineStack {
  /** Where the clip begins in the stack, how many images it has, and at which image of the stack the cell is. */
  const clipNow = () => {
    const view = load.getState().phase === 'ready' ? cellView(viewportId) : undefined
    const { aimed, total } = view?.slice() ?? { aimed: 1, total: 0 }
    const ofSeries = view?.isRebuilt ? undefined : clipsOf(load.getState().frames)[aimed - 1]
    return { first: 0, total, ...ofSeries, index: aimed - 1 }
  }
  return {
    position() {
      const { first, index, total } = clipNow()
      return { index: index - first, total }
    },
    async show(index) {
      await cellView(viewportId)?.showSlice(clipNow().first + index + 1)
      await cellView(viewportId)?.draw()
    },
  }
}

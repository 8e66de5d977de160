/** What cine plays in a cell: the film to which the image on screen belongs, or all slices of what the cell shows. */
import type { StoreApi } from 'zustand/vanilla'
import { cellView } from '../../imaging/index.ts'
import type { SeriesLoad } from '../loading/series-load.ts'
import type { CineStack } from './cine-player.ts'
import { slicesPlayedWith } from './clips.ts'

export function createShownClip(viewportId: string, load: StoreApi<SeriesLoad>): CineStack {
  /** The slices that are played, and at which of them the cell is. */
  const clipNow = () => {
    const view = load.getState().phase === 'ready' ? cellView(viewportId) : undefined
    const { aimed, total } = view?.slice() ?? { aimed: 1, total: 0 }
    const slices = view && !view.isRebuilt ? slicesPlayedWith(aimed, load.getState()) : Array.from({ length: total }, (_, at) => at + 1)
    return { slices, index: slices.findLastIndex((slice) => slice <= aimed) }
  }
  return {
    position() {
      const { slices, index } = clipNow()
      return { index, total: slices.length }
    },
    async show(index) {
      await cellView(viewportId)?.showSlice(clipNow().slices[index]!)
      await cellView(viewportId)?.draw()
    },
  }
}

import type { StoreApi } from 'zustand/vanilla'
import { cellView, stackView, windowFromRange, type ImageId, type VoiRange } from '../../imaging/index.ts'
import { debugLog } from '../../ui/index.ts'
import type { CellState } from '../state/cell-state.ts'
import { readSliceInfo } from '../state/slice-info.ts'

export type ImageNotes = {
  /** Notes which acquired image is on screen. */
  image(): void
  /** Notes which slice of a rebuilt plane is on screen. */
  rebuiltSlice(): void
  window(range: VoiRange): void
}

/** Writes into the cell's state what its viewport shows. `imageIds` answers the images of the series in their order. */
export function createImageNotes(viewportId: string, state: StoreApi<CellState>, imageIds: () => readonly ImageId[]): ImageNotes {
  return {
    image() {
      const view = stackView(viewportId)
      const imageId = view?.imageId()
      if (!view || !imageId) return
      const { shown } = view.slice()
      const total = imageIds().length
      state.setState({ imageId, sliceIndex: shown, sliceTotal: total, sliceInfo: readSliceInfo(imageId) })
      debugLog('viewport-load', 'onSliceChange', { viewportId, index: shown, total })
    },
    rebuiltSlice() {
      const view = cellView(viewportId)
      if (!view?.isRebuilt) return
      const { rebuilt, voi } = state.getState()
      const { shown, total } = view.slice()
      state.setState({ rebuilt: { ...rebuilt, sliceIndex: shown, sliceTotal: total, sliceInfo: {}, voi } })
    },
    window(range) {
      const { rebuilt, typedWindow } = state.getState()
      const voi = windowFromRange(range, typedWindow)
      state.setState({ voi, rebuilt: rebuilt && { ...rebuilt, voi } })
    },
  }
}

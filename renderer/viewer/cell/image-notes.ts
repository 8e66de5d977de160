import type { StoreApi } from 'zustand/vanilla'
import { stackView, windowFromRange, type VoiRange } from '../../imaging/index.ts'
import type { CellState } from '../state/cell-state.ts'
import { readSliceInfo } from '../state/slice-info.ts'
import type { StackPosition } from '../cine/cine-player.ts'

export type ImageNotes = {
  /** Notes which acquired image is on screen. If an index is given, it is that of a slice whose image is still being loaded. */
  slice(index?: number): void
  /** Notes which slice of a rebuilt plane is on screen. */
  rebuiltSlice(position: StackPosition): void
  window(range: VoiRange): void
}

/** Writes into the cell's state what its viewport shows. */
export function createImageNotes(viewportId: string, state: StoreApi<CellState>, sliceTotal: () => number): ImageNotes {
  return {
    slice(index) {
      const view = stackView(viewportId)
      const imageId = view?.imageId()
      if (!view || !imageId) return
      state.setState({ sliceIndex: (index ?? view.slice().shown) + 1, sliceTotal: sliceTotal(), sliceInfo: readSliceInfo(imageId) })
    },
    rebuiltSlice({ index, total }) {
      const { rebuilt, voi } = state.getState()
      state.setState({ rebuilt: { ...rebuilt, sliceIndex: index + 1, sliceTotal: total, sliceInfo: {}, voi } })
    },
    window(range) {
      const voi = windowFromRange(range)
      const { rebuilt } = state.getState()
      state.setState({ voi, rebuilt: rebuilt && { ...rebuilt, voi } })
    },
  }
}

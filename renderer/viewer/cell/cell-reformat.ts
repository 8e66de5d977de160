/** Which plane of its series a cell shows, and the way from one to another. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { InstanceRecord } from '#shared/instance-record.ts'
import {
  loadMprVolume, MprVolumeLoadCancelledError, SegmentationCacheError, showReformat, type Plane, type ReformatSlice,
  type SeriesVolume,
} from '../../imaging/index.ts'

type ReformatState = {
  /** The rebuilt plane on screen; null while the series' own images are. */
  readonly plane: Plane | null
  readonly loading: boolean
  /** Message keys under "viewport." */
  readonly failure: 'reformatFailed' | 'reformatCacheExceeded' | null
}

const OWN_IMAGES: ReformatState = { plane: null, loading: false, failure: null }

export type CellReformat = {
  readonly state: StoreApi<ReformatState>
  /** Null returns to the series' own images. */
  show(plane: Plane | null, element: HTMLDivElement, instances: readonly InstanceRecord[]): void
  /** Before the cell loads its series again: whatever is shown or being made ends here. */
  end(): void
  /** Once the viewport shows something else, or is gone. */
  freeMemory(): void
}

export function createCellReformat(cell: {
  readonly viewportId: string
  readonly seriesInstanceUID: string
  showOwnImages(): void
  /** The element is about to lose its picture. */
  onReplace(element: HTMLElement): void
  onShown(slice: ReformatSlice): void
}): CellReformat {
  const { viewportId, seriesInstanceUID } = cell
  const state = createStore(() => OWN_IMAGES)
  let switching: AbortController | undefined
  let shown: SeriesVolume | undefined

  async function build(plane: Plane, element: HTMLDivElement, instances: readonly InstanceRecord[]): Promise<void> {
    const { signal } = (switching = new AbortController())
    state.setState({ loading: true, failure: null })
    try {
      const volume = await loadMprVolume({ seriesInstanceUID, instances, signal })
      const before = shown
      shown = volume
      const slice = await showReformat({ element, viewportId, plane, onReplace: () => cell.onReplace(element) }, volume)
      before?.release()
      if (signal.aborted) return
      state.setState({ plane, loading: false })
      cell.onShown(slice)
    } catch (error) {
      if (signal.aborted || error instanceof MprVolumeLoadCancelledError) return
      console.error('Could not rebuild the plane:', error)
      cell.showOwnImages()
      state.setState({ failure: error instanceof SegmentationCacheError ? 'reformatCacheExceeded' : 'reformatFailed' })
    }
  }

  return {
    state,
    show(plane, element, instances) {
      const { loading, plane: shown } = state.getState()
      if (loading || plane === shown) return
      if (plane) void build(plane, element, instances)
      else cell.showOwnImages()
    },
    end() {
      switching?.abort()
      state.setState(OWN_IMAGES)
    },
    freeMemory() {
      shown?.release()
      shown = undefined
    },
  }
}

/** Which plane of its series a cell shows, and the way from one to another. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { InstanceRecord } from '#shared/instance-record.ts'
import {
  cellView, loadMprVolume, MprGeometryError, MprVolumeLoadCancelledError, SegmentationCacheError, showReformat, type Plane,
  type ReformatSlice, type ReformatView, type SeriesVolume,
} from '../../imaging/index.ts'
import { isOtherwiseWanted, tiltChoices, wantsGantryTiltCorrection } from '../tilt/tilt-choice.ts'
import { publishTiltLoadOutcome } from '../tilt/tilt-outcome.ts'

type ReformatState = {
  /** The rebuilt plane on screen; null while the series' own images are. */
  readonly plane: Plane | null
  readonly loading: boolean
  /** Message keys of the viewer. */
  readonly failure: 'viewport.reformatFailed' | 'viewport.reformatCacheExceeded' | 'mpr.errors.geometry' | null
  /** What is to be said of the volume behind the plane. */
  readonly volume: Pick<SeriesVolume, 'tiltCorrection' | 'unreadableImages'> | null
}

const OWN_IMAGES: ReformatState = { plane: null, loading: false, failure: null, volume: null }

type Wish = { readonly plane: Plane; readonly element: HTMLDivElement; readonly instances: readonly InstanceRecord[] }

export type CellReformat = {
  readonly state: StoreApi<ReformatState>
  /** Null returns to the series' own images. */
  show(plane: Plane | null, element: HTMLDivElement, instances: readonly InstanceRecord[]): void
  /** Back to the series' own images, at the slice that the slot names. */
  leave(): void
  /** The user has moved in the plane on screen, or changed how it looks. */
  noteView(): void
  /** Before the cell loads its series again: whatever is shown or being made ends here. */
  end(): void
  /** Once it has: goes back to the plane that was lost with the graphics, if there was one. */
  resume(): boolean
  /** Once the viewport shows something else, or is gone. */
  freeMemory(): void
}

function failureOf(error: unknown): ReformatState['failure'] {
  if (error instanceof MprGeometryError) return 'mpr.errors.geometry'
  return error instanceof SegmentationCacheError ? 'viewport.reformatCacheExceeded' : 'viewport.reformatFailed'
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
  let wish: Wish | undefined
  /** How the plane was last looked at. */
  let view: ReformatView | undefined
  const volumes: SeriesVolume[] = []
  let unfollowChoice: (() => void) | undefined

  async function build({ plane, element, instances }: Wish): Promise<void> {
    switching?.abort()
    const { signal } = (switching = new AbortController())
    unfollowChoice ??= tiltChoices.subscribe(followChoice)
    state.setState({ loading: true, failure: null })
    try {
      const correctGantryTilt = wantsGantryTiltCorrection(seriesInstanceUID)
      const volume = await loadMprVolume({ seriesInstanceUID, instances, signal, correctGantryTilt })
      if (signal.aborted) return volume.release()
      volumes.push(volume)
      publishTiltLoadOutcome(seriesInstanceUID, volume.tiltCorrection)
      const slice = await showReformat({ element, viewportId, plane, view, onReplace: () => cell.onReplace(element) }, volume)
      if (signal.aborted || !slice) return
      for (const earlier of volumes.splice(0, volumes.length - 1)) earlier.release()
      state.setState({ plane, loading: false, volume })
      cell.onShown(slice)
      // The user may have chosen otherwise while it was made.
      followChoice()
    } catch (error) {
      if (signal.aborted || error instanceof MprVolumeLoadCancelledError) return
      console.error('Could not rebuild the plane:', error)
      wish = undefined
      cell.showOwnImages()
      state.setState({ failure: failureOf(error) })
    }
  }

  const followChoice = () => {
    const shown = state.getState().volume
    if (wish && shown && isOtherwiseWanted(seriesInstanceUID, shown.tiltCorrection)) void build(wish)
  }

  return {
    state,
    show(plane, element, instances) {
      const { loading, plane: shown } = state.getState()
      if (loading || plane === shown) return
      view = undefined
      wish = plane ? { plane, element, instances } : undefined
      if (wish) void build(wish)
      else cell.showOwnImages()
    },
    leave() {
      wish = undefined
      cell.showOwnImages()
    },
    noteView() {
      const cellNow = state.getState().plane ? cellView(viewportId) : undefined
      if (!cellNow?.isRebuilt) return
      const { shown, total } = cellNow.slice()
      view = { ...cellNow.presentation(), index: shown, total }
    },
    end() {
      switching?.abort()
      state.setState(OWN_IMAGES)
    },
    resume() {
      if (wish) void build(wish)
      return wish !== undefined
    },
    freeMemory() {
      for (const volume of volumes.splice(0)) volume.release()
      unfollowChoice?.()
      unfollowChoice = undefined
    },
  }
}

/** Shows a cell's series in another plane than the one in which it was acquired. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { getSeriesFrameCount } from '#shared/studies/series-queries.ts'
import { estimateVolumeBytes } from '#shared/studies/volume-eligibility.ts'
import { getGpuClass } from '../../analytics/index.ts'
import {
  cellView, createMprStrainMonitor, loadMprVolume, MOST_BYTES_WITHOUT_CARD, MprVolumeLoadCancelledError, SegmentationCacheError, shareToShow,
  showReformat, slicesWithin, type Plane, type SeriesVolume,
} from '../../imaging/index.ts'
import { untilHandsRest } from '../../ui/index.ts'
import type { CellState, PlaneChoice } from '../state/cell-state.ts'
import type { Live } from '../state/live.ts'
import { isOtherwiseWanted, tiltChoices, wantsGantryTiltCorrection } from '../tilt/tilt-choice.ts'
import { publishTiltLoadOutcome } from '../tilt/tilt-outcome.ts'
import type { CellLook } from './cell-look.ts'

type ReformatState = {
  /** The rebuilt plane on screen, or the one that will come back after a new load. Null while acquired images are shown. */
  readonly plane: Plane | null
  readonly loading: boolean
  /** The key of the message that says what went wrong. */
  readonly failure: 'viewport.reformatFailed' | 'viewport.reformatCacheExceeded' | null
  /** What the user is told about the volume from which the plane is made. */
  readonly volume: Pick<SeriesVolume, 'tiltCorrection' | 'unreadableImages'> | null
}

const OWN_IMAGES: ReformatState = { plane: null, loading: false, failure: null, volume: null }

export type CellReformat = {
  readonly state: StoreApi<ReformatState>
  /** Shows this plane, or with null the acquired images. */
  show(plane: Plane | null): void
  /** Returns to the acquired images, also from a plane that is still being made. */
  leave(): void
  /** Call when the user has done something else since a plane failed, so that he is not told of it any longer. */
  forgetFailure(): void
  /** Call when slice, zoom or window of the plane on screen have changed, so that it can come back as it was left. */
  noteView(): void
  /** Must be called before the cell loads its series again. Ends the making of a plane, but keeps the user's choice. */
  end(): void
  /** Call after the cell has loaded its series again. Shows the plane that the user has chosen, and answers whether there is one. */
  resume(): boolean
  /** Call whenever no more images of the series are expected. A plane that lacks some of them is made anew. */
  noteWhole(): void
  /** Settles once the plane on screen has all images that it can get. */
  completed(): Promise<void>
  /**
   * Whether the viewport holds something else than the picture on screen: acquired images while a plane comes back, or a plane that
   * does not have the user's window and zoom yet.
   */
  isUnfinished(): boolean
  /** Frees the volumes. Call once the viewport shows something else or is gone. */
  freeMemory(): void
}

export function createCellReformat(cell: {
  readonly viewportId: string
  readonly seriesUID: string
  readonly state: StoreApi<CellState>
  readonly look: Pick<CellLook, 'openPlane'>
  /** Null while the cell is not on screen. */
  readonly element: Live<HTMLDivElement | null>
  instances(): readonly InstanceRecord[]
  showOwnImages(): void
  /** Called just before the element loses its picture. */
  onReplace(element: HTMLElement): void
  /** Settles once the element shows what its viewport holds. */
  untilDrawn(): Promise<void>
  onShown(): void
}): CellReformat {
  const { viewportId, seriesUID } = cell
  const choiceNow = () => cell.state.getState().planeChoice
  const choose = (planeChoice: PlaneChoice | null) => cell.state.setState({ planeChoice })
  const state = createStore(() => OWN_IMAGES)
  let switching: AbortController | undefined
  const volumes: SeriesVolume[] = []
  let isReplaced = false
  let unfollowChoice: (() => void) | undefined
  /** How many images the series had when the last volume was asked for. */
  let known = 0
  let completing = Promise.resolve()

  async function loadWithinMemory(instances: readonly InstanceRecord[], signal: AbortSignal): Promise<SeriesVolume> {
    const volumeBytes = estimateVolumeBytes(instances, slicesWithin(getSeriesFrameCount({ instances })))
    // Planes are drawn from numbers of 32 bits.
    if (volumeBytes * 2 > MOST_BYTES_WITHOUT_CARD && getGpuClass() === 'software') throw new SegmentationCacheError()
    const shortage = new AbortController()
    const { getMemoryUsage } = vexa
    const monitor = createMprStrainMonitor({
      signal, getMemoryUsage, volumeBytes, onSlowLoad() {}, onHardFail: (reason) => reason === 'memory' && shortage.abort(),
    })
    let isNew = false
    const volume = await loadMprVolume({
      seriesInstanceUID: seriesUID,
      instances,
      signal: AbortSignal.any([signal, shortage.signal]),
      correctGantryTilt: wantsGantryTiltCorrection(seriesUID),
      // One that another cell shows is there at once, and needs no more memory.
      onProgress: () => (isNew = true),
    }).catch((error: unknown) => {
      throw shortage.signal.aborted ? new SegmentationCacheError() : error
    }).finally(monitor.dispose)
    const memory = isNew ? await getMemoryUsage().catch(() => undefined) : undefined
    if (!memory || shareToShow(volumeBytes, memory) >= 1) return volume
    volume.release()
    throw new SegmentationCacheError()
  }

  async function build({ plane }: PlaneChoice, loading = true): Promise<void> {
    const [element, instances] = [cell.element.getState(), cell.instances()]
    if (!element) return
    known = instances.length
    switching?.abort()
    const { signal } = (switching = new AbortController())
    unfollowChoice ??= tiltChoices.subscribe(followChoice)
    state.setState({ loading, failure: null })
    try {
      const volume = await loadWithinMemory(instances, signal)
      // The volume may be there before the acquired image is, of which a copy stays on screen until the plane has been drawn.
      await cell.untilDrawn()
      // The user may be drawing on what the plane replaces.
      await untilHandsRest(element.parentElement!)
      if (signal.aborted) return volume.release()
      volumes.push(volume)
      publishTiltLoadOutcome(seriesUID, volume.tiltCorrection)
      // This is read only now, because the user may have scrolled or zoomed while the volume was being made.
      const kept = choiceNow()?.view
      const view = kept?.range ? kept : { ...kept, ...cell.look.openPlane(volume) }
      const onReplace = () => {
        cell.onReplace(element)
        isReplaced = true
        state.setState({ loading: true })
      }
      if (!(await showReformat({ element, viewportId, plane, view, onReplace }, volume)) || signal.aborted) return
      isReplaced = false
      for (const earlier of volumes.splice(0, volumes.length - 1)) earlier.release()
      state.setState({ plane, loading: false, volume })
      cell.onShown()
      // The user may have changed his mind about correcting the tilt while the plane was being made.
      followChoice()
    } catch (error) {
      if (signal.aborted || error instanceof MprVolumeLoadCancelledError) return
      console.error('Could not rebuild the plane:', error)
      // A plane that only lacks further images stays, with all that was measured on it.
      if (loading || isReplaced) {
        choose(null)
        cell.showOwnImages()
      }
      state.setState({ failure: error instanceof SegmentationCacheError ? 'viewport.reformatCacheExceeded' : 'viewport.reformatFailed' })
    }
  }

  /** Makes the volume anew if the user wants the gantry tilt treated in another way. */
  const followChoice = () => {
    const shown = state.getState().volume
    const choice = choiceNow()
    if (choice && shown && isOtherwiseWanted(seriesUID, shown.tiltCorrection)) void build(choice)
  }

  return {
    state,
    show(plane) {
      const { loading, plane: shown } = state.getState()
      if (loading || plane === shown) return
      const choice = plane && { plane }
      choose(choice)
      if (choice) void build(choice)
      else cell.showOwnImages()
    },
    leave() {
      choose(null)
      cell.showOwnImages()
    },
    forgetFailure() {
      // A plane on screen would seem to have all images.
      if (state.getState().plane === null) state.setState({ failure: null })
    },
    noteView() {
      const choice = choiceNow()
      const { plane, volume } = state.getState()
      const cellNow = cellView(viewportId)
      if (!choice || choice.plane !== plane || !volume || !cellNow?.isRebuilt) return
      choose({ ...choice, view: { ...cellNow.presentation(), middle: cellNow.patientPointInMiddle() } })
    },
    end() {
      switching?.abort()
      isReplaced = false
      state.setState({ ...OWN_IMAGES, plane: choiceNow()?.plane ?? null })
    },
    resume() {
      const choice = choiceNow()
      if (choice) void build(choice)
      return choice !== null
    },
    noteWhole() {
      const choice = choiceNow()
      // The rest may take minutes to read. Until the plane is exchanged, the user can work with the one on screen, and leave it.
      if (choice && known < cell.instances().length) completing = build(choice, state.getState().loading)
    },
    completed: () => completing,
    isUnfinished: () => isReplaced || (cell.state.getState().rebuilt !== null && !cellView(viewportId)?.isRebuilt),
    freeMemory() {
      for (const volume of volumes.splice(0)) volume.release()
      unfollowChoice?.()
      unfollowChoice = undefined
    },
  }
}

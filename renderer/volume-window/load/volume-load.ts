/**
 * Loads the volume that a window shows, and loads it again when the user switches the correction of its gantry tilt on
 * or off.
 */
import { createStore, type StoreApi } from 'zustand/vanilla'
import { isSourceChanged } from '#shared/errors/source-changed.ts'
import { getSeriesFrameCount } from '#shared/studies/series-queries.ts'
import { estimateVolumeBytes } from '#shared/studies/volume-eligibility.ts'
import type { AdvancedViewerSession, AdvancedWindowKind } from '#shared/windows/window-records.ts'
import { getGpuClass, reportUsage, type GpuFacts } from '../../analytics/index.ts'
import {
  createMprStrainMonitor, loadMprVolume, MOST_BYTES_WITHOUT_CARD, MprGeometryError, NoGraphicsError, SegmentationCacheError, shareToShow,
  slicesWithin, type MprVolumeLoadRequest, type SeriesVolume,
} from '../../imaging/index.ts'
import {
  isOtherwiseWanted, publishTiltLoadOutcome, setGantryTiltCorrection, tiltChoices, wantsGantryTiltCorrection,
} from '../../viewer/index.ts'

export type VolumeLoadState = {
  /** The volume to show. It stays on screen while the next one is loaded. */
  readonly volume?: SeriesVolume
  /** Present while a volume is loaded. `growing` holds the images that have arrived and can already be shown. */
  readonly progress?: { readonly loaded: number; readonly total: number; readonly growing?: SeriesVolume }
  /**
   * Why there is no volume: the images do not form one, their files have changed since, nothing can be drawn, the
   * machine has not enough memory for all slices, or anything else went wrong.
   */
  readonly failure?: Failure
}

type Failure = MprGeometryError | 'changed' | 'webgl' | 'load' | TooManySlices

export type TooManySlices = { readonly slices: number; /** 0 where not even a small part fits. */ readonly fitting: number }

export type VolumeLoad = {
  readonly state: StoreApi<VolumeLoadState>
  /** Of how many slices the volume is made. Fewer than the series has are spread evenly over it. */
  slices(): number
  /**
   * Begins to load. The function that it answers stops that and frees all volumes; call it once no viewport shows any
   * of them.
   */
  start(): () => void
  /** Loads again, with no more slices than this. They are spread evenly over the series. */
  startWithFewer(slices: number): void
  /** Gives up the volume that is being loaded and keeps the one on screen, with the tilt correction that it has. */
  keepShown(): void
  /** Ends the load with a message for the user. To be called when the views could not show the volume. */
  fail(error: unknown): void
  /** Frees all volumes but this one. To be called once no viewport shows any of the others. */
  releaseOthers(volume: SeriesVolume | undefined): void
}

/** The pause between two updates of the progress. Painting each of them would slow down the load. */
const PROGRESS_PAUSE_MS = 200

const reasonOf = (error: unknown) => (error instanceof NoGraphicsError ? 'webgl' : 'load')

export type VolumeWish = Pick<MprVolumeLoadRequest, 'voxels'> & {
  readonly kind: Exclude<AdvancedWindowKind, 'segmentation'>
  readonly gpu?: GpuFacts
  /** Calls one of the two once the user has said whether another volume may take the place of the one on screen. */
  readonly askToReplace?: (replace: () => void, keep: () => void) => void
}

/** Fewer slices show hardly anything of the body. */
const LEAST_SLICES = 64

export function createVolumeLoad({ seriesInstanceUID, instances }: AdvancedViewerSession, { kind, voxels, gpu, askToReplace = (replace) => replace() }: VolumeWish): VolumeLoad {
  const state = createStore<VolumeLoadState>(() => ({}))
  /** Set until it is known whether the window could open. */
  let openedAt: number | undefined
  let slices = slicesWithin(getSeriesFrameCount({ instances }))
  let held: readonly SeriesVolume[] = []
  let loading: AbortController | undefined
  /** Whether the load that began last was to correct the gantry tilt. */
  let corrects = false
  /** The user's last choice for this series. Choices for others come here as well, and must not ask him once more. */
  let followed: boolean | undefined

  const stopLoading = () => {
    loading?.abort()
    loading = undefined
  }
  /**
   * Only the first load counts as opening the window; later ones come from the user switching the tilt correction. Of curved MPR,
   * only series that form no volume are counted.
   */
  const isCounted = (reason?: string) => openedAt !== undefined && (kind !== 'curvedMpr' || reason === 'geometry')
  const reportOpening = (result: 'ok' | 'fail', reason?: 'geometry' | 'memory' | 'other') => {
    const durationMs = performance.now() - (openedAt ?? 0)
    if (isCounted(reason)) reportUsage({ type: 'volumeOpened', kind, result, reason, durationMs, ...gpu })
    openedAt = undefined
  }
  const reportStrain = (level: 'warn' | 'fail') => {
    if (isCounted()) reportUsage({ type: 'volumeStrain', level })
  }
  const end = (failure: Failure) => {
    stopLoading()
    state.setState({ failure }, true)
  }
  const fail = (failure: Failure, reason: 'memory' | 'other' = 'other') => {
    if (failure instanceof MprGeometryError) reportOpening('fail', 'geometry')
    else {
      reportStrain('fail')
      reportOpening('fail', reason)
    }
    end(failure)
  }
  const tooManyFor = (share: number): TooManySlices => {
    const fitting = slicesWithin(slices, slices * share)
    return { slices, fitting: fitting < LEAST_SLICES ? 0 : fitting }
  }

  async function load(): Promise<void> {
    stopLoading()
    loading = new AbortController()
    const { signal } = loading
    corrects = wantsGantryTiltCorrection(seriesInstanceUID)
    state.setState({ failure: undefined, progress: { loaded: 0, total: 0 } })
    // The planes are drawn from numbers of 32 bits, the 3-D view from 16.
    const room = MOST_BYTES_WITHOUT_CARD / estimateVolumeBytes(instances, slices) / (kind === 'volume3d' ? 1 : 2)
    if (room < 1 && getGpuClass() === 'software') return fail(tooManyFor(room), 'memory')
    const monitor = createMprStrainMonitor({
      signal,
      getMemoryUsage: vexa.getMemoryUsage,
      onSlowLoad: () => reportStrain('warn'),
      volumeBytes: estimateVolumeBytes(instances, slices),
      onHardFail: (_, share) => (share === undefined ? fail('load') : fail(tooManyFor(share), 'memory')),
    })
    let toldAt = 0
    const onProgress = (loaded: number, total: number, growing?: SeriesVolume) => {
      if (signal.aborted) return
      monitor.notifyProgress()
      // The first picture does not wait.
      if (performance.now() - toldAt < PROGRESS_PAUSE_MS && growing === state.getState().progress?.growing) return
      toldAt = performance.now()
      state.setState({ progress: { loaded, total, growing } })
    }
    try {
      const volume = await loadMprVolume({ seriesInstanceUID, instances, signal, voxels, correctGantryTilt: corrects, onProgress, mostSlices: slices })
      if (signal.aborted) return volume.release()
      // The main window knows this of files that it has read, but a DICOMDIR does not tell it.
      if (kind !== 'mpr' && volume.slices[0]!.length > volume.grid.columns * volume.grid.rows) {
        volume.release()
        throw new MprGeometryError('in_colour')
      }
      // The graphics take a growing volume little by little, and the monitor watches that. Others come to them as a whole, only now.
      const memory = kind === 'mpr' ? undefined : await vexa.getMemoryUsage().catch(() => undefined)
      const share = memory ? shareToShow(estimateVolumeBytes(instances, slices), memory) : Infinity
      if (signal.aborted || share < 1) {
        volume.release()
        return signal.aborted ? undefined : fail(tooManyFor(share), 'memory')
      }
      loading = undefined
      reportOpening('ok')
      held = [...held, volume]
      state.setState({ volume }, true)
      publishTiltLoadOutcome(seriesInstanceUID, volume.tiltCorrection)
    } catch (error) {
      if (signal.aborted) return
      console.error('The volume could not be made:', error)
      if (error instanceof SegmentationCacheError) fail(tooManyFor(0.5))
      else fail(isSourceChanged(error) ? 'changed' : error instanceof MprGeometryError ? error : reasonOf(error))
    } finally {
      monitor.dispose()
    }
  }

  const begin = () => {
    openedAt = performance.now()
    state.setState({}, true)
    void load()
  }
  const keepShown = () => {
    const { volume } = state.getState()
    if (volume) setGantryTiltCorrection(seriesInstanceUID, volume.tiltCorrection.applied)
  }
  const followChoice = () => {
    const wants = wantsGantryTiltCorrection(seriesInstanceUID)
    if (wants === followed) return
    followed = wants
    const { volume } = state.getState()
    const isShownWanted = () => volume !== undefined && !isOtherwiseWanted(seriesInstanceUID, volume.tiltCorrection)
    if (loading || !volume ? corrects === wants : isShownWanted()) return
    if (!volume) return void load()
    // He may have taken the choice back in another window before he answers.
    if (!isShownWanted()) return askToReplace(() => void (isShownWanted() || load()), keepShown)
    stopLoading()
    state.setState({ volume }, true)
  }
  const release = (volumes: readonly SeriesVolume[]) => {
    held = held.filter((volume) => !volumes.includes(volume))
    for (const volume of volumes) volume.release()
  }
  return {
    state,
    slices: () => slices,
    start() {
      const unfollow = tiltChoices.subscribe(followChoice)
      // Opening the series again in the main window after a failure means another try.
      const unfollowMain = vexa.onInitAdvancedSession(() => void (state.getState().failure && begin()))
      begin()
      return () => {
        unfollow()
        unfollowMain()
        stopLoading()
        release(held)
      }
    },
    startWithFewer(wanted) {
      slices = wanted
      begin()
    },
    keepShown,
    fail: (error) => end(reasonOf(error)),
    releaseOthers: (volume) => release(held.filter((each) => each !== volume)),
  }
}

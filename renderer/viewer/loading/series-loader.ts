/** Loads a series into its cell. `series-load.ts` decides after each event what to do, and `load-steps.ts` does it. */
import type { StoreApi } from 'zustand/vanilla'
import { isImageLoaded, mayBeShownNow, resetSeriesIssues, stackView, type ImageId } from '../../imaging/index.ts'
import { setFirstImageStage } from './first-image-stage.ts'
import { createLoadSteps, type LoadingCell } from './load-steps.ts'
import { readFrame } from './read-frame.ts'
import { advanceLoad, isSame, type LoadEvent, type SeriesLoad } from './series-load.ts'
import { stackFramesOf, type StackFrame } from './stack-frames.ts'

export type SeriesLoader = {
  readonly state: StoreApi<SeriesLoad>
  /**
   * Loads the series into this element. It begins with the image to which the cell was led last, or else with the named one if the
   * user has done something there, or with the first. If the series is loading already, it starts anew.
   */
  begin(element: HTMLDivElement, imageId: ImageId | undefined): void
  end(): void
  /** Call when the series may have other images than before, and when the scan can find no more. */
  follow(): void
  /** Goes to this image as soon as it is listed. Answers whether it is on screen by the end of the call. */
  showImage(imageId: ImageId): Promise<boolean>
  /** Keeps the cell at the image on screen, also if the scan puts others before it. Call when the user has begun something with it. */
  stay(): void
  /** Call when the user has gone to another slice, so that the images around it are loaded next. */
  noteMoved(): void
  /** Tries the images that could not be shown once more. The user sees something of it only if that succeeds. */
  mend(): Promise<void>
  /** Goes on loading the remaining images. Call when an image has failed, since it may not have been noted as such. */
  fill(): void
}

/** The scan tells what it finds several times a second. With a slow drive, there may be this much time in between. */
const REST_MS = 2000

/** Whether a file that somebody was still copying has been read again since. */
function hasBecomeWhole(before: readonly StackFrame[], now: readonly StackFrame[]): boolean {
  const cut = new Set(before.flatMap(({ instance }) => (instance.isDamaged ? instance.filePath : [])))
  return cut.size > 0 && now.some(({ instance }) => !instance.isDamaged && cut.has(instance.filePath))
}

export function createSeriesLoader(cell: LoadingCell, state: StoreApi<SeriesLoad>): SeriesLoader {
  const { viewportId, seriesUID } = cell
  let element: HTMLDivElement | undefined
  let resting: ReturnType<typeof setTimeout> | undefined

  async function advance(event: LoadEvent): Promise<void> {
    const { load, steps } = advanceLoad(state.getState(), event)
    state.setState(load, true)
    const { number } = load
    try {
      await Promise.all(steps.map((step) => loadSteps.carryOut(step, element!, number)))
    } catch (error) {
      const now = state.getState()
      // Once an image is on screen, only a fault of the program can lead here. The page reports it.
      if (now.number === number && now.phase === 'ready') throw error
      await advance({ type: 'failed', number, error })
    }
  }
  const aimedImage = () => stackView(viewportId)?.aimedImageId()
  const awaitRest = () => {
    clearTimeout(resting)
    resting = setTimeout(() => void advance({ type: 'rested', aimed: aimedImage() }), cell.isGrowing() ? REST_MS : 0)
  }
  const loadSteps = createLoadSteps(cell, state.getState, advance)

  async function mend(): Promise<void> {
    const { number, phase, frames, broken, refused } = state.getState()
    if (phase !== 'ready' && phase !== 'error') return
    const isWanted = () => state.getState().number === number
    const lost = frames.filter(({ imageId }) => broken.has(imageId) || refused.has(imageId))
    // One frame speaks for its file: one that has been loaded since, if there is any.
    const ofFiles = new Map([...lost, ...lost.filter(({ imageId }) => isImageLoaded(imageId))].map((frame) => [frame.instance, frame]))
    for (const frame of ofFiles.values()) {
      if (!isImageLoaded(frame.imageId) && !(await mayBeShownNow(frame.imageId))) continue
      const outcome = await readFrame(frame, { isWanted, isPatient: false })
      if (outcome?.ok) await advance({ type: 'mended', number, frame })
    }
  }

  return {
    state,
    begin(host, imageId) {
      element = host
      loadSteps.stopFilling()
      resetSeriesIssues(seriesUID)
      void advance({ type: 'begin', frames: stackFramesOf(cell.instances()), imageId })
      awaitRest()
    },
    end() {
      clearTimeout(resting)
      loadSteps.stopFilling()
      // Without this, a series that is loaded in part would look as if it were still being loaded.
      cell.onProgress(null)
      setFirstImageStage(viewportId, undefined)
      void advance({ type: 'end' })
      element = undefined
    },
    follow() {
      if (!element) return
      const before = state.getState().frames
      void advance({ type: 'changed', frames: stackFramesOf(cell.instances()), aimed: aimedImage() })
      // The scan also tells of others, while nothing comes to this series.
      if (!isSame(state.getState().frames, before) || !cell.isGrowing()) awaitRest()
      if (hasBecomeWhole(before, state.getState().frames)) void mend()
    },
    async showImage(imageId) {
      await advance({ type: 'asked', imageId })
      return stackView(viewportId)?.imageId() === imageId
    },
    stay: () => void advance({ type: 'touched' }),
    noteMoved() {
      void advance({ type: 'moved', aimed: aimedImage() })
      const shown = stackView(viewportId)?.imageId()
      // An image that could not be shown before is on screen. Others may have been copied completely since, too.
      if (shown && state.getState().broken.has(shown) && isImageLoaded(shown)) void mend()
    },
    mend,
    fill: loadSteps.fill,
  }
}

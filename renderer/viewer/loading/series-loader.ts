/** Brings a series into its cell: what `series-load.ts` decides with each event is carried out by `load-steps.ts`. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import { resetSeriesIssues, stackView } from '../../imaging/index.ts'
import { setFirstImageStage } from './first-image-stage.ts'
import { createLoadSteps, type LoadingCell } from './load-steps.ts'
import { advanceLoad, NOTHING_LOADED, type LoadEvent, type SeriesLoad } from './series-load.ts'
import { stackFramesOf } from './stack-frames.ts'

export type SeriesLoader = {
  readonly state: StoreApi<SeriesLoad>
  /** Loads into this element, from this 0-based slice on; called again, starts over. */
  begin(element: HTMLDivElement, slice: number): void
  end(): void
  /** The series may have more images, or others. */
  follow(): void
  /** 0-based. Answers whether it is on screen, and not only noted until the stack holds it. */
  showSlice(slice: number): Promise<boolean>
  /** The user has come to another slice: the images around it are loaded next. */
  noteMoved(): void
  /** An image may have failed that nobody has looked at yet. */
  fill(): void
}

export function createSeriesLoader(cell: LoadingCell): SeriesLoader {
  const { viewportId, seriesUID } = cell
  const state = createStore(() => NOTHING_LOADED)
  let element: HTMLDivElement | undefined

  async function advance(event: LoadEvent): Promise<void> {
    const { load, steps } = advanceLoad(state.getState(), event)
    state.setState(load, true)
    const { number } = load
    try {
      await Promise.all(steps.map((step) => loadSteps.carryOut(step, element!, number)))
    } catch (error) {
      const now = state.getState()
      // With an image on screen it is a fault of the program, which the page reports.
      if (now.number === number && now.phase === 'ready') throw error
      await advance({ type: 'failed', number, error })
    }
  }
  const loadSteps = createLoadSteps(cell, state.getState, advance)

  return {
    state,
    begin(host, slice) {
      element = host
      loadSteps.stopFilling()
      resetSeriesIssues(seriesUID)
      void advance({ type: 'begin', frames: stackFramesOf(cell.instances()), slice })
    },
    end() {
      loadSteps.stopFilling()
      // What was half loaded would look as if it still went on.
      cell.onProgress(null)
      setFirstImageStage(viewportId, undefined)
      void advance({ type: 'end' })
      element = undefined
    },
    follow() {
      if (element) void advance({ type: 'changed', frames: stackFramesOf(cell.instances()), aimed: stackView(viewportId)?.slice().aimed })
    },
    async showSlice(slice) {
      await advance({ type: 'asked', slice })
      const wished = state.getState().frames[slice]?.imageId
      return wished !== undefined && stackView(viewportId)?.imageId() === wished
    },
    noteMoved: () => void advance({ type: 'moved' }),
    fill: loadSteps.fill,
  }
}

/** Carries out what `series-load.ts` decides, on the cell's viewport. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { redactLogText } from '#shared/errors/log-text.ts'
import { reportUsage } from '../../analytics/index.ts'
import {
  enableStackViewport, ensureImagingInitialized, getSeriesIssueCounts, lacksWindow, noteIssue, replaceStackImages,
  resetSeriesIssues, setStackImages, stackView, type ImageId, type StackPrefetch,
} from '../../imaging/index.ts'
import { spokesmanOf } from '../state/chosen-window.ts'
import type { StackViewportCallbacks } from '../state/stack-viewport-props.ts'
import { waitForNonZeroSize } from './element-size.ts'
import { fillStack, loadedFiles } from './fill-stack.ts'
import { setFirstImageStage } from './first-image-stage.ts'
import { loadErrorKey, messageOf } from './load-error.ts'
import { readFrame, type FrameOutcome } from './read-frame.ts'
import { advanceLoad, NOTHING_LOADED, type LoadEvent, type LoadStep, type SeriesLoad } from './series-load.ts'
import { idsOf, stackFramesOf, type StackFrame } from './stack-frames.ts'

export type SeriesLoader = {
  readonly state: StoreApi<SeriesLoad>
  /** Loads into this element, from this 0-based slice on; called again, starts over. */
  begin(element: HTMLDivElement, slice: number): void
  end(): void
  /** The series may have more images, or others. */
  follow(): void
  /** 0-based. Answers whether it is on screen, and not only remembered until the stack holds it. */
  showSlice(slice: number): Promise<boolean>
  /** The user has come to another slice: the images around it are loaded next. */
  noteMoved(): void
  /** An image may have failed that nobody has looked at yet. */
  fill(): void
}

type LoadingCell = {
  readonly viewportId: string
  readonly seriesInstanceUID: string
  instances(): readonly InstanceRecord[]
  isOnDisc(): boolean
  callbacks(): StackViewportCallbacks
  /** The first image is there. Its viewport is made once this settles. */
  onRead(imageId: ImageId, imageIds: readonly ImageId[]): Promise<void>
  /** The first image is on the stack and about to be drawn. */
  onOpened(): void
  /** Another slice is on screen, or the same one has another number; a slice that is named is on its way. */
  onPosition(slice?: number): void
  /** Nothing is left to load. */
  onFilled(): void
  /** There will be no picture. */
  onGivenUp(): void
}

export function createSeriesLoader(cell: LoadingCell): SeriesLoader {
  const { viewportId, seriesInstanceUID: seriesUID } = cell
  const state = createStore(() => NOTHING_LOADED)
  let element: HTMLDivElement | undefined
  let filling: StackPrefetch | undefined

  async function advance(event: LoadEvent): Promise<void> {
    const { load, steps } = advanceLoad(state.getState(), event)
    state.setState(load, true)
    const { number } = load
    try {
      await Promise.all(steps.map((step) => carryOut(step, number)))
    } catch (error) {
      const now = state.getState()
      // With an image on screen it is a fault of the program, which the page reports.
      if (now.number === number && now.phase === 'ready') throw error
      await advance({ type: 'failed', number, error })
    }
  }

  async function carryOut(step: LoadStep, number: number): Promise<void> {
    switch (step.do) {
      case 'prepare':
        setFirstImageStage(viewportId, 'read')
        cell.callbacks().onStackLoadProgress?.(loadedFiles(state.getState()))
        await waitForNonZeroSize(element!)
        return advance({ type: 'prepared', number })
      case 'read':
        await read(step.frame, number, step.isPatient)
        return
      case 'open': {
        setFirstImageStage(viewportId, 'render')
        await readSpokesman(step.frame, state.getState().frames, number)
        await cell.onRead(step.frame.imageId, idsOf(state.getState().frames))
        await ensureImagingInitialized()
        if (state.getState().number !== number) return
        enableStackViewport(element!, viewportId)
        // A scan may have found others meanwhile.
        const imageIds = idsOf(state.getState().frames)
        await setStackImages(viewportId, imageIds, Math.max(0, imageIds.indexOf(step.frame.imageId)))
        return advance({ type: 'opened', number })
      }
      case 'welcome':
        setFirstImageStage(viewportId, undefined)
        return cell.onOpened()
      case 'giveUp':
        return giveUp(step.error)
      case 'replaceImages':
        return replaceStackImages(viewportId, idsOf(state.getState().frames))
      case 'show':
        await stackView(viewportId)?.showSlice(step.slice)
        return cell.onPosition()
      case 'tellPosition':
        return cell.onPosition(step.slice)
      case 'fill':
        filling ??= startFilling(number)
        return filling.run()
    }
  }

  /** Nothing once another load has begun. */
  async function read(frame: StackFrame, number: number, isPatient = true): Promise<FrameOutcome | undefined> {
    const isWanted = () => state.getState().number === number
    const isFirst = state.getState().phase === 'loading'
    const onDecode = () => isFirst && setFirstImageStage(viewportId, 'decode')
    const outcome = await readFrame(frame, { isWanted, isPatient, onDecode })
    if (!outcome || !isWanted()) return undefined
    if (!outcome.ok && outcome.lost === 'frame') noteIssue('slice_decode_failed', { seriesUID })
    void advance({ type: 'read', number, frame, outcome })
    return outcome
  }

  /** The first image waits for the window that all will have; a disc would take too long. */
  async function readSpokesman(first: StackFrame, frames: readonly StackFrame[], number: number): Promise<void> {
    const spokesman = spokesmanOf(frames)
    if (!spokesman || cell.isOnDisc() || !lacksWindow(first.imageId)) return
    await readFrame(spokesman, { isWanted: () => state.getState().number === number, isPatient: false })
  }

  function startFilling(number: number): StackPrefetch {
    return fillStack({
      viewportId,
      load: state.getState,
      async read(frame) {
        // A disc is read in the host's order. Asking for a file means that the user waits for it.
        if (cell.isOnDisc()) await vexa.whenReadFromCd(frame.instance.filePath)
        return read(frame, number)
      },
      onProgress(progress) {
        cell.callbacks().onStackLoadProgress?.(progress)
        if (progress) return
        cell.callbacks().onSeriesIssues?.(getSeriesIssueCounts(seriesUID))
        cell.onFilled()
      },
    })
  }

  function stopFilling(): void {
    filling?.stop()
    filling = undefined
  }

  function giveUp(error: unknown): void {
    setFirstImageStage(viewportId, undefined)
    cell.onGivenUp()
    console.error(`Failed to load series: ${redactLogText(messageOf(error))}`)
    noteIssue('series_load_failed', { seriesUID })
    if (loadErrorKey(error) !== 'pathNotAllowed') {
      reportUsage({ type: 'appError', area: 'open', code: 'other', error, modality: cell.instances()[0]?.modality })
    }
    cell.callbacks().onStackLoadProgress?.(null)
    cell.callbacks().onSeriesIssues?.(getSeriesIssueCounts(seriesUID))
  }

  return {
    state,
    begin(host, slice) {
      element = host
      stopFilling()
      resetSeriesIssues(seriesUID)
      void advance({ type: 'begin', frames: stackFramesOf(cell.instances()), slice })
    },
    end() {
      stopFilling()
      // What was half loaded would look as if it still went on.
      cell.callbacks().onStackLoadProgress?.(null)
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
    fill: () => filling?.run(),
  }
}

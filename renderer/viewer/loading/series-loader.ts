/** What a cell shows of its series, and what the cell may ask of the loader that fills its stack. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { InstanceRecord } from '#shared/instance-record.ts'
import { redactLogText } from '#shared/log-text.ts'
import { parentSeriesUid } from '#shared/series-queries.ts'
import { reportUsage } from '../../analytics/index.ts'
import {
  attachViewportTools, disableStackViewportIfBound, enableStackViewport, ensureImagingInitialized, followLoadFailures,
  followRecovery, getSeriesIssueCounts, keepView as keptViewOf, noteIssue, placesToTry, resetSeriesIssues, setStackImages,
  stackView, windowFromRange, type ImageId, type KeptView,
} from '../../imaging/index.ts'
import { noteSeriesShown } from '../../tools/index.ts'
import { waitForNonZeroSize } from './element-size.ts'
import { setFirstImageStage } from './first-image-stage.ts'
import { loadErrorKey, messageOf, type LoadErrorKey } from './load-error.ts'
import { readFrame } from './read-frame.ts'
import { createSeriesStack } from './series-stack.ts'
import { readSliceInfo, type SliceInfo } from '../state/slice-info.ts'
import { slotRuntime } from '../state/slot-runtime.ts'
import type { StackFrame } from './stack-frames.ts'
import { createStackLook } from './stack-look.ts'
import type { StackViewportCallbacks } from '../state/stack-viewport-props.ts'

type LoadPhase = 'idle' | 'loading' | 'ready' | 'error'

type CellImageState = {
  readonly phase: LoadPhase
  readonly errorKey: LoadErrorKey
  /** 1-based; 0 = none yet. */
  readonly sliceIndex: number
  readonly sliceTotal: number
  readonly sliceInfo: SliceInfo
  /** The window or the camera differs from the view right after loading. */
  readonly viewModified: boolean
  readonly sliceLoadIssues: number
}

export type SeriesStackLoader = {
  /** Changes with each slice shown, but not while cine plays: the cell then does not call `noteSliceShown`. */
  readonly state: StoreApi<CellImageState>
  /** Starts over. The hook itself does this at mount and after a lost graphics context. */
  loadSeries(): void
  stackImageIds(): readonly ImageId[]
  /** Displayable instances put on the stack so far. */
  loadedInstances(): number
  /** For each image that comes on screen, before it is drawn: it may bring its own window. */
  noteImage(imageId: ImageId): void
  /** The user has come to another slice: state, `onSliceChange`, disc focus and the disc's read-ahead follow. */
  noteSliceShown(): void
  /** The cell's listeners of window and camera changes call this. */
  noteViewChanged(): void
  /** False until the first image has its window: earlier window events are the loading's own. */
  voiEventsOpen(): boolean
  /** Shows the slice now (true), or as soon as the stack holds it (false). */
  showSliceIndex0(index0: number): Promise<boolean>
  /** Brings a stack whose series has more frames than it shows up to date; answers the images on it afterwards. */
  resyncStack(): Promise<number>
  /** The view on screen becomes the one that `resetView` returns to; null while a reformatted plane is shown. */
  setBaseline(baseline: 'current' | null): void
  resetView(): void
  /** The window that the MR image on screen stores; false when it has none. */
  applyMrDicomWindow(): boolean
}

export type SeriesLoaderCell = { readonly slot: number; readonly viewportId: string; readonly seriesInstanceUID: string }

/** What may change while the cell lives. */
export type SeriesLoaderSource = {
  readonly instances: readonly InstanceRecord[]
  readonly opticalExclusive: boolean
  readonly inverted: boolean
  /** 1-based slice to start on. */
  readonly initialSliceIndex?: number
  readonly callbacks: StackViewportCallbacks
  /** Before each load: a reformatted plane or its making ends here. */
  readonly onLoadStart?: () => void
  /** After the first image of each load is on screen and the tools are attached. */
  readonly onLoaded?: () => void
}

/** The loader with what only the hook that owns it may do. */
type OwnedSeriesStackLoader = SeriesStackLoader & {
  /** Loads into this element until the answered function is called. */
  mount(element: HTMLDivElement): () => void
  /** After each rendering of the cell. The instances may be others: a scan goes on, or headers have arrived. */
  take(source: SeriesLoaderSource): void
}

const NOTHING_SHOWN: CellImageState = {
  phase: 'idle',
  errorKey: 'failedLoad',
  sliceIndex: 0,
  sliceTotal: 0,
  sliceInfo: {},
  viewModified: false,
  sliceLoadIssues: 0,
}

/** A series whose first files are all unreadable is given up. */
const FIRST_IMAGE_ATTEMPTS = 3

export function createSeriesStackLoader(
  { slot, viewportId, seriesInstanceUID: seriesUID }: SeriesLoaderCell,
  firstSource: SeriesLoaderSource,
): OwnedSeriesStackLoader {
  let source = firstSource
  const state = createStore(() => NOTHING_SHOWN)
  const look = createStackLook(viewportId, (viewModified) => state.setState({ viewModified }))
  let element: HTMLDivElement | undefined
  /** Aborted when another load takes over or the cell goes. */
  let load = new AbortController()
  /** 0-based slice asked for before the stack held it. */
  let awaitedSlice: number | undefined

  const stack = createSeriesStack({
    viewportId,
    seriesUID,
    instances: () => source.instances,
    isOnDisc: () => source.opticalExclusive,
    onChange() {
      state.setState({ sliceLoadIssues: stack.brokenCount() })
      showPosition()
      if (awaitedSlice !== undefined && state.getState().phase === 'ready') void showSliceIndex0(awaitedSlice)
    },
    onProgress(progress) {
      source.callbacks.onStackLoadProgress?.(progress)
      if (progress) return
      source.callbacks.onSeriesIssues?.(getSeriesIssueCounts(seriesUID))
      tellDiscFocus()
    },
  })

  function tellDiscFocus(): void {
    const index = stackView(viewportId)?.slice().shown
    if (source.opticalExclusive && index !== undefined) void vexa.setCdFocus(seriesUID, index)
  }

  /** Tells the cell and its owner which slice is on screen. */
  function showPosition(): void {
    const view = stackView(viewportId)
    if (!view || state.getState().phase !== 'ready') return
    const position = { sliceIndex: view.slice().shown + 1, sliceTotal: stack.frames().length }
    state.setState({ ...position, sliceInfo: readSliceInfo(view.imageId()) })
    source.callbacks.onSliceChange?.(position.sliceIndex, position.sliceTotal)
  }

  /** The frame to start on, read and decoded; where it is broken, the nearest one that is not. */
  async function firstImage(startIndex: number, signal: AbortSignal): Promise<StackFrame> {
    const frames = stack.frames()
    const start = Math.min(startIndex, frames.length - 1)
    let failure: unknown
    for (const place of placesToTry(-1, start, frames.length).slice(0, FIRST_IMAGE_ATTEMPTS)) {
      const frame = frames[place]!
      setFirstImageStage(viewportId, 'read')
      const outcome = await readFrame(frame, signal, () => setFirstImageStage(viewportId, 'decode'))
      if (outcome.ok) return frame
      stack.noteBroken(frame, outcome)
      failure ??= outcome.error
    }
    throw failure
  }

  async function showFirstImage(host: HTMLDivElement, signal: AbortSignal, before?: KeptView): Promise<void> {
    await ensureImagingInitialized()
    await waitForNonZeroSize(host)
    signal.throwIfAborted()
    const slotView = slotRuntime(slot).getState()
    const startIndex = before?.index ?? awaitedSlice ?? (slotView.sliceIndex || source.initialSliceIndex || 1) - 1
    // The graphics context is made while the file is on its way.
    const reading = firstImage(startIndex, signal)
    enableStackViewport(host, viewportId)
    const frame = await reading
    setFirstImageStage(viewportId, 'render')
    const place = stack.imageIds().indexOf(frame.imageId)
    await setStackImages(viewportId, stack.imageIds(), place)
    signal.throwIfAborted()
    // A scan finds files in any order: by now the slice to start on may be another image.
    awaitedSlice ??= startIndex
    look.open({ window: slotView.voi, inverted: source.inverted, before })
    attachViewportTools(viewportId)
    noteSeriesShown(viewportId, seriesUID)
  }

  function fail(error: unknown): void {
    console.error(`Failed to load series: ${redactLogText(messageOf(error))}`)
    noteIssue('series_load_failed', { seriesUID })
    const errorKey = loadErrorKey(error)
    if (errorKey !== 'pathNotAllowed') {
      reportUsage({ type: 'appError', area: 'open', code: 'other', error, modality: source.instances[0]?.modality })
    }
    state.setState({ phase: 'error', errorKey })
    source.callbacks.onStackLoadProgress?.(null)
    source.callbacks.onSeriesIssues?.(getSeriesIssueCounts(seriesUID))
  }

  async function loadSeries(before?: KeptView): Promise<void> {
    if (!element) return
    load.abort()
    load = new AbortController()
    const { signal } = load
    look.close()
    source.onLoadStart?.()
    resetSeriesIssues(seriesUID)
    stack.startOver()
    state.setState({ ...NOTHING_SHOWN, phase: stack.frames().length > 0 ? 'loading' : 'idle' })
    if (stack.frames().length === 0) return
    source.callbacks.onStackLoadProgress?.({ loaded: stack.loadedInstances(), total: stack.instanceCount() })
    try {
      await showFirstImage(element, signal, before)
    } catch (error) {
      if (!signal.aborted) fail(error)
      return
    } finally {
      if (!signal.aborted) setFirstImageStage(viewportId, undefined)
    }
    state.setState({ phase: 'ready' })
    showPosition()
    source.onLoaded?.()
    const range = stackView(viewportId)?.presentation().range
    if (range) source.callbacks.onViewerReady?.(windowFromRange(range))
    if (awaitedSlice !== undefined) void showSliceIndex0(awaitedSlice)
    stack.fill(signal)
  }

  async function showSliceIndex0(wanted: number): Promise<boolean> {
    const index = Number.isFinite(wanted) ? Math.max(0, Math.floor(wanted)) : 0
    const view = stackView(viewportId)
    const isReady = state.getState().phase === 'ready'
    // A reformatted plane has other slices.
    if (!view && isReady) return false
    awaitedSlice = index
    const imageId = stack.imageIds()[index]
    if (!view || !isReady || !imageId) return false
    awaitedSlice = undefined
    await view.showSlice(index)
    return view.imageId() === imageId
  }

  /** The cell goes, but the series may come back to this slot. */
  function keepView(): void {
    const view = keptViewOf(viewportId)
    if (!view || state.getState().phase !== 'ready') return
    // Cine has moved on without a word.
    showPosition()
    slotRuntime(slot).setState({ left: { seriesInstanceUID: seriesUID, view } })
  }

  /** The phases of a series share it: zoomed in on the heart, the user steps through its beat. */
  function keptView(): KeptView | undefined {
    const { left, sliceIndex } = slotRuntime(slot).getState()
    if (!left || parentSeriesUid(left.seriesInstanceUID) !== parentSeriesUid(seriesUID)) return undefined
    return { ...left.view, index: Math.max(0, sliceIndex - 1) }
  }

  return {
    state,
    loadSeries: () => void loadSeries(),
    stackImageIds: stack.imageIds,
    loadedInstances: stack.loadedInstances,
    noteImage: look.noteImage,
    noteSliceShown() {
      showPosition()
      tellDiscFocus()
      if (state.getState().phase !== 'ready') return
      // The user has gone on without waiting.
      awaitedSlice = undefined
      stack.fill(load.signal)
    },
    noteViewChanged: look.noteChanged,
    voiEventsOpen: look.isOpen,
    showSliceIndex0,
    async resyncStack() {
      stack.update()
      return stack.imageIds().length
    },
    setBaseline: look.setBaseline,
    resetView: look.reset,
    applyMrDicomWindow: look.applyOwnWindow,

    take(next) {
      const hasOtherInstances = next.instances !== source.instances
      source = next
      if (!hasOtherInstances) return
      const { phase } = state.getState()
      // Headers may turn a series without a single image into one that has some.
      if (phase === 'idle') return void loadSeries()
      const isOnFirst = awaitedSlice === undefined && stackView(viewportId)?.slice().aimed === 0
      if (!stack.update() || phase !== 'ready') return
      // The first slice stays the first, whichever image has taken its place; elsewhere the image stays.
      if (isOnFirst) void showSliceIndex0(0)
      stack.fill(load.signal)
    },
    mount(host) {
      element = host
      const follows = [
        followRecovery(viewportId, (before) => void loadSeries(before)),
        followLoadFailures(() => stack.fill(load.signal)),
      ]
      void loadSeries(keptView())
      return () => {
        keepView()
        load.abort()
        element = undefined
        for (const unfollow of follows) unfollow()
        setFirstImageStage(viewportId, undefined)
        disableStackViewportIfBound(viewportId, host)
      }
    },
  }
}

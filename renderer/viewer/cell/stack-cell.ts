/** What moves in one cell: its series, its tools and its cine, joined to what the toolkit tells of them. */
import { parentSeriesUid } from '#shared/studies/series-queries.ts'
import {
  attachViewportTools, cellView, disableStackViewportIfBound, followLoadFailures, followRecovery, followViewport,
  headerOfImage, plainPicture, setViewportScaleOverlayEnabled, stackView, windowFromRange,
} from '../../imaging/index.ts'
import { deselectHiddenDrawings, putDrawingsIntoPictures } from '../../tools/index.ts'
import { debugLog } from '../../ui/index.ts'
import { createSeriesLoader, type SeriesLoader } from '../loading/series-loader.ts'
import { latestPerFrame } from '../state/latest-per-frame.ts'
import { presentationChoice } from '../state/presentations.ts'
import { readSliceInfo } from '../state/slice-info.ts'
import { liveImageOf, slotRuntime, type Live, type LiveImage, type SlotViewportRuntime } from '../state/slot-runtime.ts'
import type { StackViewportProps } from '../state/stack-viewport-props.ts'
import { createCellLook, type CellLook } from './cell-look.ts'
import { createCellReformat, type CellReformat } from './cell-reformat.ts'
import { createCellSaved } from './cell-saved.ts'
import { createCellTools, type CellTools } from './cell-tools.ts'
import type { StackPosition } from './cine-player.ts'
import { cineFpsOf } from './cine-rate.ts'
import { createCine, type Cine } from './cine.ts'
import { createStillPicture } from './still-picture.ts'
import { untilPainted } from './until-painted.ts'

/** What may change while the cell lives; its slot and its series never do. */
type CellOwner = Pick<StackViewportProps, 'instances' | 'opticalExclusive' | 'callbacks'>

export type StackCell = {
  readonly viewportId: string
  /** On screen at this very frame. */
  readonly image: Live<LiveImage>
  readonly loader: SeriesLoader
  readonly look: CellLook
  readonly tools: CellTools
  readonly reformat: CellReformat
  readonly cine: Cine
  /** 1-based, of the series' own images or of the rebuilt plane on screen. */
  showSlice(sliceIndex: number): void
  /** The slice asked for last, whose image may still be on its way: steps go on from there. */
  aimedSlice(): number
  setScaleShown(shown: boolean): void
  setActive(isActive: boolean): void
  /** The user chose the series once more: what could not be had may be there now. */
  tryAgain(): void
  /** After each rendering. The instances may be others: a scan goes on, or headers have arrived. */
  take(owner: CellOwner): void
  /** Before the element is first painted. Answers what to do when it goes. */
  takeOver(element: HTMLElement): () => void
  /** Shows the series in this element until the answered function is called. */
  mount(element: HTMLDivElement): () => void
}

export function createStackCell(
  { slot, viewportId, seriesInstanceUID, studyInstanceUID, ...first }: CellOwner &
    Pick<StackViewportProps, 'slot' | 'viewportId' | 'seriesInstanceUID' | 'studyInstanceUID'>,
): StackCell {
  let owner: CellOwner = first
  let mounted: HTMLDivElement | undefined
  let isScaleShown = false
  const runtime = slotRuntime(slot)
  /** The slot may already be another series', whose cell is about to take this one's place. */
  const note = (changes: Partial<SlotViewportRuntime>) => {
    if (runtime.getState().seriesUID === seriesInstanceUID) runtime.setState(changes)
  }
  const look = createCellLook(viewportId, { get: runtime.getState, note })
  const tools = createCellTools(viewportId, runtime.getState().tool)
  tools.activeTool.subscribe((tool) => note({ tool }))
  const still = createStillPicture(viewportId)
  const isReady = () => loader.state.getState().phase === 'ready'

  /** The one place that says which of the acquired images is on screen. */
  function notePosition(slice?: number): void {
    const view = stackView(viewportId)
    const imageId = view?.imageId()
    if (!view || !imageId) return
    note({ sliceIndex: (slice ?? view.slice().shown) + 1, sliceTotal: loader.state.getState().frames.length, sliceInfo: readSliceInfo(imageId) })
  }
  const noteRebuilt = ({ index, total }: StackPosition) => {
    const { rebuilt, voi } = runtime.getState()
    note({ rebuilt: { ...rebuilt, sliceIndex: index + 1, sliceTotal: total, sliceInfo: {}, voi } })
  }

  const loader = createSeriesLoader({
    viewportId,
    seriesInstanceUID,
    instances: () => owner.instances,
    isOnDisc: () => owner.opticalExclusive,
    callbacks: () => owner.callbacks,
    async onRead(imageId, imageIds) {
      // The viewport and its controls take several times as long. One that is turned or zoomed waits for them.
      const range = presentationChoice.getState().shownFor === seriesInstanceUID ? undefined : look.firstRange(imageId, imageIds)
      const picture = range && plainPicture(imageId, range)
      if (!mounted || !picture || still.isHeld()) return
      still.show(mounted, picture)
      await untilPainted()
    },
    onOpened() {
      look.open()
      deselectHiddenDrawings()
      // Beneath the picture of a plane that is coming back nothing is to move: its viewport brings the tools.
      if (!reformat.resume()) {
        attachViewportTools(viewportId)
        setUpTools()
        note({ rebuilt: null })
        void still.letGo()
        reformat.freeMemory()
      }
      saved.update()
      const imageId = stackView(viewportId)?.imageId()
      cine.suggestRate(cineFpsOf(imageId ? headerOfImage(imageId) : undefined))
      const { voi } = runtime.getState()
      if (voi) owner.callbacks.onViewerReady?.(voi)
    },
    onPosition: tellPosition,
    onFilled: tellDiscFocus,
    onGivenUp() {
      note({ rebuilt: null })
      still.drop()
    },
  })

  function begin(): void {
    if (!mounted) return
    still.hold(mounted)
    reformat.end()
    loader.begin(mounted, Math.max(0, runtime.getState().sliceIndex - 1))
  }

  /** New tools of the viewport know nothing of the cell's choices. */
  function setUpTools(): void {
    tools.bindAgain()
    setViewportScaleOverlayEnabled(viewportId, isScaleShown)
  }

  function tellPosition(slice?: number): void {
    notePosition(slice)
    if (cine.state.getState().playing) return
    const { sliceIndex, sliceTotal } = runtime.getState()
    debugLog('viewport-load', 'slice', { viewportId, sliceIndex, sliceTotal })
    owner.callbacks.onSliceChange?.(sliceIndex, sliceTotal)
  }

  function tellDiscFocus(): void {
    const shown = stackView(viewportId)?.slice().shown
    if (owner.opticalExclusive && shown !== undefined) void vexa.setCdFocus(seriesInstanceUID, shown)
  }

  function noteUserMoved(): void {
    tellPosition()
    tellDiscFocus()
    loader.noteMoved()
  }

  const reformat = createCellReformat({
    viewportId,
    seriesInstanceUID,
    element: () => mounted,
    instances: () => owner.instances,
    choice: () => runtime.getState().planeChoice,
    noteChoice: (planeChoice) => note({ planeChoice }),
    showOwnImages: begin,
    onReplace: still.hold,
    onShown(position) {
      void still.letGo()
      noteRebuilt(position)
      setUpTools()
    },
  })

  const saved = createCellSaved({
    viewportId,
    studyInstanceUID,
    seriesInstanceUID,
    look,
    get: runtime.getState,
    note,
    isReady,
    showsOwnImages: () => !reformat.state.getState().loading && reformat.state.getState().plane === null,
  })

  const position = (): StackPosition => {
    const slice = isReady() ? cellView(viewportId)?.slice() : undefined
    return { index: slice?.aimed ?? 0, total: slice?.total ?? 0 }
  }
  const cine = createCine(
    {
      position,
      async show(index) {
        await cellView(viewportId)?.showSlice(index)
        await cellView(viewportId)?.draw()
      },
    },
    () => {
      if (stackView(viewportId)) noteUserMoved()
    },
  )

  return {
    viewportId,
    image: liveImageOf(slot),
    loader,
    look,
    tools,
    reformat,
    cine,
    showSlice(sliceIndex) {
      const view = cellView(viewportId)
      if (view?.isRebuilt) void view.showSlice(sliceIndex - 1)
      else if (reformat.state.getState().plane === null) void loader.showSlice(sliceIndex - 1)
    },
    aimedSlice: () => position().index + 1,
    setScaleShown(shown) {
      isScaleShown = shown
      setViewportScaleOverlayEnabled(viewportId, shown)
    },
    setActive: saved.setActive,
    tryAgain() {
      const { phase, broken } = loader.state.getState()
      if (phase === 'error' || broken.size > 0) begin()
    },
    take(next) {
      const hasOtherInstances = next.instances !== owner.instances
      owner = next
      if (hasOtherInstances) loader.follow()
    },
    takeOver(element) {
      const series = parentSeriesUid(seriesInstanceUID)
      still.takeOver(element, series)
      return () => still.leave(element, series)
    },
    mount(element) {
      mounted = element
      // The toolkit tells of several camera changes for each image.
      const viewChange = latestPerFrame<void>(() => {
        if (!isReady()) return
        look.noteChange()
        reformat.noteView()
      })
      const unfollows = [
        followViewport(element, viewportId, {
          onImage(_index, imageId) {
            // What a load does before it is done is its own.
            if (!isReady()) return
            saved.update()
            look.noteImage(imageId)
            // While cine plays, only what is on screen follows; the others hear of the slice that it stops at.
            if (cine.state.getState().playing) notePosition()
            else noteUserMoved()
          },
          onReformatSlice: (index, total) => noteRebuilt({ index, total }),
          onWindow(range) {
            if (!isReady()) return
            const voi = windowFromRange(range)
            const { rebuilt } = runtime.getState()
            note({ voi, rebuilt: rebuilt && { ...rebuilt, voi } })
            viewChange.request()
          },
          onCamera: viewChange.request,
        }),
        followLoadFailures(loader.fill),
        followRecovery(begin),
        reformat.state.subscribe(saved.update),
        saved.follow(),
        putDrawingsIntoPictures(viewportId),
        viewChange.cancel,
      ]
      begin()
      return () => {
        for (const unfollow of unfollows) unfollow()
        mounted = undefined
        loader.end()
        reformat.end()
        disableStackViewportIfBound(viewportId, element)
        reformat.freeMemory()
      }
    },
  }
}

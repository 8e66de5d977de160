/** What moves in one cell: its image, its stack, its tools and its cine, joined to what the toolkit tells of them. */
import { createStore } from 'zustand/vanilla'
import { parentSeriesUid } from '#shared/series-queries.ts'
import {
  cellView, followViewport, headerOfImage, setViewportScaleOverlayEnabled, stackView, windowFromRange,
} from '../../imaging/index.ts'
import { createCellReformat, type CellReformat } from './cell-reformat.ts'
import { createCellTools, type CellTools } from './cell-tools.ts'
import type { StackPosition } from './cine-player.ts'
import { cineFpsOf } from './cine-rate.ts'
import { createCine, type Cine } from './cine.ts'
import { latestPerFrame } from '../state/latest-per-frame.ts'
import { NO_IMAGE, type Live, type LiveImage } from '../state/live-image.ts'
import type { SeriesStackLoader } from '../loading/series-loader.ts'
import type { StackViewportProps } from '../state/stack-viewport-props.ts'
import { createStillPicture } from './still-picture.ts'

/** The cell's owner as it last was. */
type CellOwner = Pick<StackViewportProps, 'callbacks'>

export type StackCell = {
  readonly viewportId: string
  /** On screen at this very frame. */
  readonly image: Live<LiveImage>
  readonly loader: SeriesStackLoader
  readonly tools: CellTools
  readonly reformat: CellReformat
  readonly cine: Cine
  /** 1-based, of the series' own images or of the rebuilt plane on screen. */
  showSlice(sliceIndex: number): void
  /** The slice asked for last, whose image may still be on its way: steps go on from there. */
  aimedSlice(): number
  setScaleShown(shown: boolean): void
  /** Each time that a load starts, and that it has put its first image on screen. */
  noteLoadStart(element: HTMLElement | null): void
  noteLoaded(): void
  /** Before the element is first painted. Answers what to do when it goes. */
  takeOver(element: HTMLElement): () => void
  /** Follows the toolkit until the answered function is called. */
  mount(element: HTMLElement, owner: () => CellOwner): () => void
}

export function createStackCell(viewportId: string, seriesInstanceUID: string, loader: SeriesStackLoader): StackCell {
  const image = createStore(() => NO_IMAGE)
  const tools = createCellTools(viewportId)
  const still = createStillPicture(viewportId)
  let isScaleShown = false

  /** New tools of the viewport know nothing of the cell's choices. */
  const setUpTools = () => {
    tools.bindAgain()
    setViewportScaleOverlayEnabled(viewportId, isScaleShown)
  }
  const showReformatPosition = ({ index, total }: StackPosition) =>
    image.setState({ sliceIndex: index + 1, sliceTotal: total, sliceInfo: {} })

  const reformat = createCellReformat({
    viewportId,
    seriesInstanceUID,
    showOwnImages: loader.loadSeries,
    onReplace: still.hold,
    onShown(position) {
      void still.letGo()
      loader.setBaseline(null)
      showReformatPosition(position)
      setUpTools()
    },
  })

  const position = (): StackPosition => {
    const slice = stackView(viewportId)?.slice()
    if (slice) return { index: slice.aimed, total: slice.total }
    const { sliceIndex, sliceTotal } = image.getState()
    return { index: sliceIndex - 1, total: loader.state.getState().phase === 'ready' ? sliceTotal : 0 }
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
      if (stackView(viewportId)) loader.noteSliceShown()
    },
  )

  function followLoader(): void {
    const { phase, sliceIndex, sliceTotal, sliceInfo } = loader.state.getState()
    if (phase === 'error') still.drop()
    // A load has nothing to show yet: what was there before stays.
    if (phase === 'loading' || reformat.state.getState().plane) return
    const shown = image.getState()
    const isSame = sliceIndex === shown.sliceIndex && sliceTotal === shown.sliceTotal && sliceInfo === shown.sliceInfo
    if (!isSame) image.setState({ sliceIndex, sliceTotal, sliceInfo })
  }

  return {
    viewportId,
    image,
    loader,
    tools,
    reformat,
    cine,
    showSlice(sliceIndex) {
      const view = cellView(viewportId)
      if (view?.isRebuilt) void view.showSlice(sliceIndex - 1)
      else void loader.showSliceIndex0(sliceIndex - 1)
    },
    aimedSlice: () => position().index + 1,
    setScaleShown(shown) {
      isScaleShown = shown
      setViewportScaleOverlayEnabled(viewportId, shown)
    },
    noteLoadStart(element) {
      if (element) still.hold(element)
      reformat.end()
    },
    takeOver(element) {
      const series = parentSeriesUid(seriesInstanceUID)
      const before = still.takeOver(element, series)
      if (before) image.setState(before)
      return () => still.leave(element, series, image.getState())
    },
    noteLoaded() {
      if (!reformat.resume()) {
        void still.letGo()
        reformat.freeMemory()
      }
      setUpTools()
      const imageId = stackView(viewportId)?.imageId()
      cine.suggestRate(cineFpsOf(imageId ? headerOfImage(imageId) : undefined))
    },
    mount(element, owner) {
      followLoader()
      // The toolkit tells of several camera changes for each image.
      const viewChange = latestPerFrame<void>(() => {
        loader.noteViewChanged()
        reformat.noteView()
      })
      const unfollowLoader = loader.state.subscribe(followLoader)
      const unfollowViewport = followViewport(element, viewportId, {
        onImage(index, imageId) {
          loader.noteImage(imageId)
          // While cine plays, only what is on screen follows; the main window hears of the slice that it stops at.
          if (cine.state.getState().playing) image.setState({ sliceIndex: index + 1 })
          else loader.noteSliceShown()
        },
        onReformatSlice: (index, total) => showReformatPosition({ index, total }),
        onWindow(range) {
          const voi = windowFromRange(range)
          image.setState({ voi })
          if (!loader.voiEventsOpen()) return
          owner().callbacks.onVOIChange?.(voi)
          viewChange.request()
        },
        onCamera: viewChange.request,
      })
      return () => {
        unfollowLoader()
        unfollowViewport()
        viewChange.cancel()
        reformat.end()
        reformat.freeMemory()
      }
    },
  }
}

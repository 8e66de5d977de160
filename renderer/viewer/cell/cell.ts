/** One series in one slot of the window, with all that is known about how it is shown there. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import { parentSeriesUid } from '#shared/studies/series-queries.ts'
import {
  disableStackViewportIfBound, headerOfImage, setViewportScaleOverlayEnabled, stackView, viewportIdForSlot, type ImageId,
} from '../../imaging/index.ts'
import { newCellLesions, type CellLesions } from '../../lesions/index.ts'
import { noteShownImages } from '../../tools/index.ts'
import { endAll } from '../../ui/index.ts'
import { CINE_FPS_DEFAULT, statedFpsOf } from '../cine/cine-rate.ts'
import { isFilm } from '../cine/clips.ts'
import { createCine, type Cine } from '../cine/cine.ts'
import { createShownClip } from '../cine/shown-clip.ts'
import type { LoadingCell } from '../loading/load-steps.ts'
import { readFrame } from '../loading/read-frame.ts'
import { NOTHING_LOADED } from '../loading/series-load.ts'
import type { SeriesLoader } from '../loading/series-loader.ts'
import { candidatesIn } from '../loading/spokesmen.ts'
import { idsOf, stackFramesOf } from '../loading/stack-frames.ts'
import { imageOnScreen, NOTHING_SHOWN, type CellState, type LiveImage } from '../state/cell-state.ts'
import type { Grid } from '../state/grid-layout.ts'
import type { ListedSeries } from '../state/listed-series.ts'
import type { Live } from '../state/live.ts'
import { overlayPreferences } from '../state/overlay-preferences.ts'
import { createCellImages } from './cell-images.ts'
import { createCellLook, forNextPhase, type CellLook } from './cell-look.ts'
import { createCellPlaces, type CellPlaces } from './cell-places.ts'
import type { CellReformat } from './cell-reformat.ts'
import { createCellSaved } from './cell-saved.ts'
import { createCellTools, type CellTools } from './cell-tools.ts'
import { followElement } from './follow-element.ts'
import { createImageNotes } from './image-notes.ts'
import type { LeftPicture } from './still-picture.ts'
import { hasActed } from './user-acts.ts'

/**
 * A cell is made when a series is put into a slot, and is replaced as a whole when another series comes. So a late load, or a
 * mouse that is still dragging, can never change the next series. The element of a cell may come and go meanwhile.
 */
export type Cell = CellPlaces & {
  /** A number that no other cell of the window has, or ever had. */
  readonly id: number
  readonly slot: number
  readonly viewportId: string
  readonly seriesUID: string
  /** The series with its study and patient. A scan may still add images to it. */
  readonly listed: Live<ListedSeries>
  readonly grid: Live<Grid>
  readonly state: StoreApi<CellState>
  /** Slice and window on screen right now. */
  readonly image: Live<LiveImage>
  /** The element in which the images are drawn. Null while the cell is not on screen. */
  readonly element: Live<HTMLDivElement | null>
  readonly lesions: StoreApi<CellLesions>
  readonly loader: SeriesLoader
  readonly look: CellLook
  readonly tools: CellTools
  readonly reformat: CellReformat
  readonly cine: Cine
  /** The path of the file on screen, in a series of documents, ECGs, reports or videos. Of these one sees a single file at a time. */
  readonly chosenFile: StoreApi<string | undefined>
  /** Covers the next element until its images are drawn. */
  readonly left: LeftPicture
  /** Loads the series again if images have failed. Call when the user chooses the series that the cell already shows. */
  tryAgain(): void
  /** Must be called before the element is first painted. Answers a function to call when the element is removed. */
  takeOver(element: HTMLElement): () => void
  /** Shows the series in this element until the answered function is called. */
  mount(element: HTMLDivElement): () => void
}

type CellBeginning = Pick<Cell, 'slot' | 'listed' | 'grid'> & Pick<LoadingCell, 'isOnDisc' | 'onProgress'> & {
  /** The image to begin with. Without one it is the first. */
  readonly imageId?: ImageId
  /** The cell that was in the slot until now. */
  readonly before: Cell | null
  /** The lesions that the user has already drawn on these images. */
  readonly lesions?: CellLesions
  /** Settles once the scan can add no more images to the series. */
  readonly whole: Promise<unknown>
  /** Called each time that the first image of a load is on screen. */
  onShown(): void
  /** Called when none of the images can be shown. */
  onGivenUp(): void
}

let lastId = 0

export function createCell({ slot, listed, grid, isOnDisc, imageId, before, lesions, whole, onProgress, onShown, onGivenUp }: CellBeginning): Cell {
  const viewportId = viewportIdForSlot(slot)
  const seriesUID = listed.getState().series.seriesInstanceUID
  const instances = () => listed.getState().series.instances
  const candidates = () => candidatesIn(listed.getState())
  // The phases of a series share everything but their images, so that the user can zoom in on a heart and watch it beat.
  const phaseBefore = before && parentSeriesUid(before.seriesUID) === parentSeriesUid(seriesUID) ? before : undefined
  // Another series has no number until its picture is there, since the wanted image may turn out to be unreadable.
  const sliceIndex = imageId && phaseBefore ? idsOf(stackFramesOf(instances())).indexOf(imageId) + 1 : 0
  const isPhaseOfTime = () => listed.getState().series.isPhaseOfTime === true
  const begun = phaseBefore ? forNextPhase(phaseBefore.state.getState(), isPhaseOfTime()) : NOTHING_SHOWN
  const state = createStore<CellState>(() => ({ ...begun, imageId, sliceIndex }))
  const element = createStore<HTMLDivElement | null>(() => null)
  const lesionsHere = createStore(() => lesions ?? newCellLesions(viewportId))
  const load = createStore(() => NOTHING_LOADED)
  const left = phaseBefore?.left ?? {}
  const isReady = () => load.getState().phase === 'ready'
  const notes = createImageNotes(viewportId, state, () => idsOf(load.getState().frames))
  const tools = createCellTools(viewportId, phaseBefore?.tools)
  const cine = createCine(createShownClip(viewportId, load))
  let isGrowing = true
  const look = createCellLook({
    viewportId,
    state,
    candidates,
    isPhaseOfTime,
    // A scan may go on for long after it has found the series.
    isGrowing: () => !load.getState().isAtRest,
    async read(frame, isWanted) {
      if (isOnDisc) await vexa.whenReadFromCd(frame.instance.filePath)
      if (!load.getState().broken.has(frame.imageId)) await readFrame(frame, { isWanted, isPatient: false })
    },
  })
  load.subscribe((now, earlier) => {
    const imageId = now.isAtRest && !earlier.isAtRest && isReady() ? stackView(viewportId)?.imageId() : undefined
    if (imageId) look.noteImage(imageId)
    // Somebody may still be copying images into the folder.
    if (!isGrowing && now.isAtRest && !earlier.isAtRest) reformat.noteWhole()
  })
  void whole.then(() => {
    isGrowing = false
    loader.follow()
    reformat.noteWhole()
  })
  const saved = createCellSaved({ slot, viewportId, seriesUID, listed, grid, state, look, element, isReady })

  const showScale = () => setViewportScaleOverlayEnabled(viewportId, overlayPreferences.getState().scaleOverlayEnabled)
  const suggestRate = (imageId: ImageId) => cine.suggestRate(statedFpsOf(headerOfImage(imageId)) ?? CINE_FPS_DEFAULT)
  function tellDiscFocus(): void {
    const view = stackView(viewportId)
    if (isOnDisc && view) void vexa.setCdFocus(seriesUID, view.slice().shown - 1)
  }

  const { loader, reformat, begin, takeOver } = createCellImages({
    viewportId,
    seriesUID,
    isOnDisc,
    instances,
    isGrowing: () => isGrowing,
    listed,
    load,
    state,
    element,
    look,
    notes,
    left,
    onProgress,
    onNewTools() {
      tools.bindAgain()
      showScale()
      noteShownImages()
    },
    onOpened() {
      saved.update()
      suggestRate(stackView(viewportId)?.imageId() ?? '')
      onShown()
    },
    onGivenUp,
    onFilled: tellDiscFocus,
  })

  /** Keeps the cell at its image once the user has done something there. */
  function noteActs(isHandled = false): void {
    if (load.getState().isTouched) return
    const traces = { ...state.getState(), ...lesionsHere.getState(), isHandled, activeTool: tools.activeTool.getState(), isPlaying: cine.state.getState().playing }
    if (hasActed(traces)) loader.stay()
  }
  for (const store of [state, lesionsHere, load, tools.activeTool, cine.state] satisfies Live<unknown>[]) store.subscribe(() => noteActs())

  function noteUserMoved(): void {
    notes.image()
    const frame = load.getState().frames.find(({ imageId: each }) => each === state.getState().imageId)
    if (frame && isFilm(frame.instance)) suggestRate(frame.imageId)
    tellDiscFocus()
    loader.noteMoved()
  }

  if (imageId) void loader.showImage(imageId)
  const cell: Cell = {
    id: ++lastId,
    slot,
    viewportId,
    seriesUID,
    listed,
    grid,
    state,
    image: {
      getState: () => imageOnScreen(state.getState()),
      getInitialState: () => imageOnScreen(state.getInitialState()),
      subscribe: (listener) => state.subscribe((now, earlier) => listener(imageOnScreen(now), imageOnScreen(earlier))),
    },
    element,
    lesions: lesionsHere,
    loader,
    look,
    tools,
    reformat,
    cine,
    chosenFile: createStore(() => instances()[0]?.filePath),
    left,
    ...createCellPlaces({ viewportId, state, loader, look, reformat, cine }),
    tryAgain() {
      const { phase, broken } = load.getState()
      if (phase === 'error' || broken.size > 0) begin()
    },
    takeOver,
    mount(host) {
      element.setState(host, true)
      const unfollow = followElement(host, { ...cell, notes, saved, isReady, begin, showScale, noteActs, noteUserMoved })
      begin()
      return endAll([
        unfollow,
        () => element.setState(null, true),
        loader.end,
        reformat.end,
        () => disableStackViewportIfBound(viewportId, host),
        reformat.freeMemory,
      ])
    },
  }
  return cell
}

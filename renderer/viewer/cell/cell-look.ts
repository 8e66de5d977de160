/** Decides with which window, zoom and orientation a cell shows its images. The cell's state keeps how the user has left them. */
import type { StoreApi } from 'zustand/vanilla'
import { isCt, isMr } from '#shared/images/modality.ts'
import type { VoiWindow } from '#shared/windows/window-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import {
  bringsOwnWindow, cellView, firstRange, headerOfImage, initialRange, isImageLoaded, isMoved, ownWindowRange, rangeFromWindow, sameFraming, sameRange, stackView,
  tellsWindow, textOf, WHOLE_IMAGE, windowFromRange, type ImageId, type Presentation, type SeriesVolume, type VoiRange,
} from '../../imaging/index.ts'
import { elect, spokesmanAmong, type Candidates } from '../loading/spokesmen.ts'
import type { StackFrame } from '../loading/stack-frames.ts'
import { chooseWindow, type ImageWindows } from '../state/chosen-window.ts'
import type { LoadedPresentation } from '../state/presentations.ts'
import { savedLook } from '../state/saved-look.ts'
import type { CellState } from '../state/cell-state.ts'

export type CellLook = {
  /** Settles once the window is known that suits the first image. Others may have to be read for that. */
  prepare(imageId: ImageId): Promise<void>
  /** The window that `open` will choose for the first image. Undefined if the user has seen the images before. */
  firstRange(imageId: ImageId): VoiRange | undefined
  /** Gives the first image on screen its window, zoom and orientation. */
  open(): void
  /** Whether the window on screen suits the whole volume: the user has set it, or it is that of the spokesman. */
  suitsVolume(): boolean
  /** Answers how a plane is to be shown that the user has not seen before. */
  openPlane(volume: SeriesVolume): Partial<Presentation>
  /** Call when another image has come on screen, since it may need another window. */
  noteImage(imageId: ImageId): void
  /** Settles once the image on screen has its final window. Another image may have to be read for that. */
  settled(): Promise<void>
  /** Call when the window has changed and neither the user nor the program has asked for it. That is counted for MR images. */
  noteDrift(range: VoiRange): void
  /** Call when window, zoom or orientation have changed. */
  noteChange(): void
  /**
   * Shows the image with window, rotation and flip of a saved presentation. Without one the user's own come back, which the
   * state has kept.
   */
  showSaved(saved: LoadedPresentation | undefined): void
  /**
   * Sets the level, the width or both, exactly as the user has entered them. A cell that is not on screen shows them once it comes
   * back.
   */
  enterWindow(entered: Partial<VoiWindow>): void
  /** Brings back the first window, zoom and position. Inversion, flips and rotation stay, since they have their own buttons. */
  reset(): void
  /** The window that is stored in the MR image on screen. */
  storedWindow(): VoiRange | undefined
  applyStoredWindow(): void
}

const AT_FIRST: Presentation = { ...WHOLE_IMAGE, rotation: 0, mirrored: false, inverted: false, range: undefined }

const isMrImage = (imageId: ImageId) => isMr(textOf(headerOfImage(imageId)?.Modality))

/** Whether the images have another window than the program had chosen for them. */
export function isWindowModified({ presentation, chosenWindow }: CellState): boolean {
  const [now, first] = [presentation?.range, chosenWindow?.range].map((range) => range && windowFromRange(range))
  return now?.wl !== first?.wl || now?.ww !== first?.ww
}

/**
 * What the next phase takes over. A window that the user has set stays. Otherwise a rebuilt plane has the window of its own phase, and
 * so has each phase that differs in something else than time, such as a b-value.
 */
export function forNextPhase(state: CellState, isPhaseOfTime: boolean): CellState {
  const { planeChoice, chosenWindow } = state
  const isKept = !planeChoice?.view || isWindowModified(state)
  return {
    ...state,
    ...(chosenWindow && !isPhaseOfTime && { chosenWindow: { ...chosenWindow, isGuess: true } }),
    ...(!isKept && { planeChoice: { ...planeChoice, view: { ...planeChoice.view!, range: undefined } } }),
  }
}

/** Whether the user has changed window, zoom or position, so that "Reset view" has something to do. */
export function isViewModified(state: CellState): boolean {
  const { presentation, rebuilt } = state
  return presentation !== undefined && (isWindowModified(state) || (rebuilt ? rebuilt.isMoved === true : isMoved(presentation)))
}

const ownLook = ({ range, rotation, mirrored }: Presentation) => ({ range, rotation, mirrored })

type LookedAtCell = {
  readonly viewportId: string
  readonly state: StoreApi<CellState>
  /** For each image that is known by now, those of which one lends it its window. */
  candidates(): Candidates
  /** Whether the images are one of several phases that differ in time alone. */
  isPhaseOfTime(): boolean
  /** Whether the scan may still find images, so that others may become spokesmen. */
  isGrowing(): boolean
  /** Loads an image. Settles also if that fails, or if the image is not wanted any more. */
  read(frame: StackFrame, isWanted: () => boolean): Promise<unknown>
}

export function createCellLook({ viewportId, state, candidates, isPhaseOfTime, isGrowing, read }: LookedAtCell): CellLook {
  let savedOnScreen: LoadedPresentation | undefined

  /** Reads the images of which one is to speak for this one, if it needs that. Answers whether its window may be another one now. */
  async function findSpokesman(subject: () => ImageId): Promise<boolean> {
    const asked = candidates().get(subject())
    const { imageId, spokesman, storesWindow } = windowsOf(subject())
    const { chosenWindow } = state.getState()
    const isChosen = chosenWindow ? chosenWindow.isStored || chosenWindow.from === spokesman : storesWindow(imageId)
    if (!asked || isChosen || isImageLoaded(spokesman)) return false
    const isWanted = () => candidates().get(subject()) === asked
    await Promise.all(asked.map((frame) => read(frame, isWanted)))
    elect(asked)
    return isWanted()
  }

  function windowsOf(imageId: ImageId): ImageWindows {
    const known = candidates()
    const { from, isGuess } = state.getState().chosenWindow ?? {}
    const own = known.get(imageId)
    // The window of the last phase came from an image that this phase does not have. It stays the same through all phases.
    const isOfOtherPhase = from !== undefined && !isGuess && !known.has(from)
    // Enhancement shows only if all phases have one window, also where their files state others.
    const isAlone = !isPhaseOfTime() && bringsOwnWindow(imageId)
    return {
      imageId,
      spokesman: isAlone ? imageId : isOfOtherPhase ? from : (spokesmanAmong(own) ?? ''),
      isLike: (other) => !isAlone && known.get(other) === own,
      isGrowing: isGrowing(),
      // Only Hounsfield units mean the same on all slices. The files of a PET may state a window each, and the first shows only noise.
      storesWindow: (id) => isCt(textOf(headerOfImage(id)?.Modality)) && ownWindowRange(id) !== undefined,
      tellsWindow,
      windowOf: initialRange,
    }
  }

  function updateWindow(imageId: ImageId): void {
    const { chosenWindow, planeChoice } = state.getState()
    if (savedOnScreen || planeChoice?.view) return
    const view = stackView(viewportId)
    const onScreen = view?.range()
    const chosen = chooseWindow(chosenWindow, onScreen, windowsOf(imageId))
    if (chosen === chosenWindow) return
    state.setState({ chosenWindow: chosen })
    if (sameRange(chosen.range, onScreen)) return
    view?.present({ range: chosen.range })
    if (isMrImage(imageId)) reportUsage({ type: 'featureUsed', feature: 'mr_window_auto' })
  }

  const look: CellLook = {
    prepare: async (imageId) => void (await findSpokesman(() => imageId)),
    firstRange: (imageId) => (state.getState().presentation ? undefined : chooseWindow(undefined, undefined, windowsOf(imageId)).range),
    open() {
      savedOnScreen = undefined
      const view = stackView(viewportId)
      const imageId = view?.imageId()
      if (!view || !imageId) return
      const { presentation = AT_FIRST, chosenWindow, typedWindow, planeChoice } = state.getState()
      // A plane that is coming back has its window, which is not that of the image below it.
      const chosen = planeChoice?.view?.range && chosenWindow ? chosenWindow : chooseWindow(chosenWindow, presentation.range, windowsOf(imageId))
      const range = chosen === chosenWindow ? presentation.range : chosen.range
      view.present({ ...presentation, range })
      state.setState({ presentation: { ...presentation, range }, chosenWindow: chosen, voi: range ? windowFromRange(range, typedWindow) : null })
      void look.settled()
    },
    suitsVolume() {
      const now = state.getState()
      const [first] = candidates().values()
      const spokesman = spokesmanAmong(first)
      return (spokesman !== undefined && spokesman === now.chosenWindow?.from) || isWindowModified(now)
    },
    openPlane({ middle }) {
      look.noteChange()
      const now = state.getState()
      const { range: shown, inverted } = now.presentation ?? AT_FIRST
      const range = firstRange(middle, { range: shown, isChosen: look.suitsVolume() })
      // The acquired images get their own windows back, since nobody has asked for this one.
      if (now.presentation && middle && !sameRange(range, shown)) {
        const chosenWindow = { range, from: middle.imageId, isStored: ownWindowRange(middle.imageId) !== undefined, isGuess: false }
        state.setState({ presentation: { ...now.presentation, range }, chosenWindow })
      }
      return { range, inverted }
    },
    noteImage(imageId) {
      updateWindow(imageId)
      void look.settled()
    },
    async settled() {
      const shown = () => stackView(viewportId)?.imageId() ?? ''
      if (!isGrowing() && (await findSpokesman(shown))) updateWindow(shown())
    },
    noteDrift(range) {
      const imageId = stackView(viewportId)?.imageId()
      if (imageId && isMrImage(imageId) && !sameRange(range, state.getState().presentation?.range)) reportUsage({ type: 'featureUsed', feature: 'mr_window_drift' })
    },
    noteChange() {
      const view = cellView(viewportId)
      const { presentation: before, rebuilt } = state.getState()
      if (!view || !before) return
      const { range, inverted, ...framing } = { ...view.presentation(), ...(savedOnScreen && ownLook(before)) }
      if (view.isRebuilt && rebuilt && isMoved(framing) !== (rebuilt.isMoved ?? false)) state.setState({ rebuilt: { ...rebuilt, isMoved: isMoved(framing) } })
      const isSame = sameRange(range, before.range) && inverted === before.inverted && (view.isRebuilt || sameFraming(framing, before))
      if (!isSame) state.setState({ presentation: { ...before, range, inverted, ...(!view.isRebuilt && framing) } })
    },
    showSaved(saved) {
      const view = stackView(viewportId)
      const imageId = view?.imageId()
      if (saved === savedOnScreen || !view || !imageId) return
      if (!savedOnScreen) look.noteChange()
      const { presentation: own } = state.getState()
      if (!own) return
      savedOnScreen = saved
      view.present({ ...ownLook(own), ...(saved && savedLook(saved)) })
      if (!saved) look.noteImage(imageId)
    },
    enterWindow(entered) {
      const { presentation, rebuilt, voi: before } = state.getState()
      if (!presentation || !before) return
      const voi = { ...before, ...entered }
      const range = rangeFromWindow(voi)
      // The viewport tells nothing if it has had this very window, of which rounded numbers were shown.
      state.setState({ typedWindow: voi, voi, rebuilt: rebuilt && { ...rebuilt, voi } })
      const view = cellView(viewportId)
      if (view) view.present({ range })
      else state.setState({ presentation: { ...presentation, range } })
    },
    reset() {
      const view = cellView(viewportId)
      if (savedOnScreen && !view?.isRebuilt) return view?.present({ ...WHOLE_IMAGE, ...savedLook(savedOnScreen) })
      const { chosenWindow, planeChoice } = state.getState()
      const imageId = view?.imageId()
      // While the user's own window was on screen, others may have come into view that need another one than the first: the next phase, or
      // another radiograph. They get the one that they would have, had he set none.
      const first = imageId ? chooseWindow(chosenWindow, chosenWindow?.range, windowsOf(imageId)) : chosenWindow
      const own = { ...WHOLE_IMAGE, range: first?.range }
      // A phase that is still coming has no image to present, and opens as the state says.
      state.setState(({ presentation }) => ({ chosenWindow: first, ...(presentation && !planeChoice && { presentation: { ...presentation, ...own } }) }))
      view?.present(own)
      void look.settled()
    },
    storedWindow() {
      const imageId = stackView(viewportId)?.imageId()
      return imageId && isMrImage(imageId) ? ownWindowRange(imageId) : undefined
    },
    applyStoredWindow() {
      const view = stackView(viewportId)
      const [range, from] = [look.storedWindow(), view?.imageId()]
      if (!range || !from) return
      state.setState({ chosenWindow: { range, from, isStored: true, isGuess: false } })
      view!.present({ range })
    },
  }
  return look
}

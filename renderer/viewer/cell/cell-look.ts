/** How a cell's images are looked at. Its state keeps that, so that they come back as they were left. */
import type { StoreApi } from 'zustand/vanilla'
import { reportUsage } from '../../analytics/index.ts'
import {
  cellView, hasGreyTable, headerOfImage, initialRange, isColour, isImageLoaded, ownWindowRange, sameFraming, sameRange, stackView, tellsWindow,
  WHOLE_IMAGE, windowFromRange, type Framing, type ImageId, type Presentation, type VoiRange,
} from '../../imaging/index.ts'
import type { StackFrame } from '../loading/stack-frames.ts'
import { chooseWindow, type ImageWindows } from '../state/chosen-window.ts'
import type { LoadedPresentation } from '../state/presentations.ts'
import { savedLook } from '../state/saved-look.ts'
import type { CellState } from '../state/cell-state.ts'

export type CellLook = {
  /** The window that `open` will choose for the first image; nothing where they were looked at before. */
  firstRange(imageId: ImageId): VoiRange | undefined
  /** Dresses the first image of a load. */
  open(): void
  /** The stack shows another image, which may bring its own window. */
  noteImage(imageId: ImageId): void
  /** Settles once the image on screen has the window that it is to keep, for which another image may have to be read. */
  settled(): Promise<void>
  /** Window or camera have changed. */
  noteChange(): void
  /**
   * Window, rotation and flip are those of a saved presentation, until they are the user's again. The state keeps
   * the user's own all the while.
   */
  wear(saved: LoadedPresentation | undefined): void
  /** Window, zoom and place as they were at first. Inversion, flips and rotation have switches of their own. */
  reset(): void
  /** The window that the MR image on screen stores; false when it has none. */
  applyStoredWindow(): boolean
}

const AT_FIRST: Presentation = { ...WHOLE_IMAGE, rotation: 0, mirrored: false, inverted: false, range: undefined }

const isMr = (imageId: ImageId) => String(headerOfImage(imageId)?.Modality).toUpperCase() === 'MR'

/** The window that the file stores is for this image alone: scanners write one into each MR image. */
const bringsOwnWindow = (imageId: ImageId) =>
  isColour(imageId) || ((isMr(imageId) || hasGreyTable(imageId)) && ownWindowRange(imageId) !== undefined)

const isMoved = (framing: Framing) => !sameFraming(framing, { ...framing, ...WHOLE_IMAGE })

/** Whether "Reset view" has something to do. */
export function isViewModified({ presentation, chosenWindow, rebuilt }: CellState): boolean {
  if (!presentation) return false
  const [now, first] = [presentation.range, chosenWindow?.range].map((range) => range && windowFromRange(range))
  return now?.wl !== first?.wl || now?.ww !== first?.ww || (rebuilt ? rebuilt.isMoved === true : isMoved(presentation))
}

const ownLook = ({ range, rotation, mirrored }: Presentation) => ({ range, rotation, mirrored })

type LookedAtCell = {
  readonly viewportId: string
  readonly state: StoreApi<CellState>
  /** Of the images that are known by now. */
  spokesmen(): ReadonlyMap<ImageId, StackFrame>
  /** Whether a scan may still find images, and with them other spokesmen. */
  isGrowing(): boolean
  /** Settles when the image is loaded, cannot be, or is not wanted any more. */
  read(frame: StackFrame, isWanted: () => boolean): Promise<unknown>
}

export function createCellLook({ viewportId, state, spokesmen, isGrowing, read }: LookedAtCell): CellLook {
  let worn: LoadedPresentation | undefined

  function windowsOf(imageId: ImageId): ImageWindows {
    const known = spokesmen()
    const from = state.getState().chosenWindow?.from
    // The phases of a heart go on with the window of the one that was first on screen.
    const shared = from !== undefined && !known.has(from) ? from : known.get(imageId)?.imageId
    const isAlone = bringsOwnWindow(imageId)
    return {
      imageId,
      spokesman: isAlone ? imageId : (shared ?? imageId),
      isLike: (other) => !isAlone && known.get(other) === known.get(imageId),
      isGrowing: isGrowing(),
      tellsWindow,
      windowOf: initialRange,
    }
  }

  function updateWindow(imageId: ImageId): void {
    if (worn) return
    const { chosenWindow } = state.getState()
    const view = stackView(viewportId)
    const onScreen = view?.range()
    const chosen = chooseWindow(chosenWindow, onScreen, windowsOf(imageId))
    if (chosen === chosenWindow) return
    state.setState({ chosenWindow: chosen })
    if (sameRange(chosen.range, onScreen)) return
    view?.present({ range: chosen.range })
    if (isMr(imageId)) reportUsage({ type: 'featureUsed', feature: 'mr_window_auto' })
  }

  const look: CellLook = {
    firstRange: (imageId) => (state.getState().presentation ? undefined : chooseWindow(undefined, undefined, windowsOf(imageId)).range),
    open() {
      worn = undefined
      const view = stackView(viewportId)
      const imageId = view?.imageId()
      if (!view || !imageId) return
      const { presentation = AT_FIRST, chosenWindow } = state.getState()
      const chosen = chooseWindow(chosenWindow, presentation.range, windowsOf(imageId))
      const range = chosen === chosenWindow ? presentation.range : chosen.range
      view.present({ ...presentation, range })
      state.setState({ presentation: { ...presentation, range }, chosenWindow: chosen, voi: range ? windowFromRange(range) : null })
      void look.settled()
    },
    noteImage(imageId) {
      updateWindow(imageId)
      void look.settled()
    },
    async settled() {
      const shown = () => stackView(viewportId)?.imageId() ?? ''
      const { spokesman } = windowsOf(shown())
      const frame = spokesmen().get(spokesman)
      if (!frame || isGrowing() || isImageLoaded(spokesman) || state.getState().chosenWindow?.from === spokesman) return
      const isWanted = () => windowsOf(shown()).spokesman === spokesman
      await read(frame, isWanted)
      if (isWanted()) updateWindow(shown())
    },
    noteChange() {
      const view = cellView(viewportId)
      const { presentation: before, rebuilt } = state.getState()
      if (!view || !before) return
      const { range, inverted, ...framing } = { ...view.presentation(), ...(worn && ownLook(before)) }
      if (view.isRebuilt && rebuilt && isMoved(framing) !== (rebuilt.isMoved ?? false)) state.setState({ rebuilt: { ...rebuilt, isMoved: isMoved(framing) } })
      const isSame = sameRange(range, before.range) && inverted === before.inverted && (view.isRebuilt || sameFraming(framing, before))
      if (!isSame) state.setState({ presentation: { ...before, range, inverted, ...(!view.isRebuilt && framing) } })
    },
    wear(saved) {
      const view = stackView(viewportId)
      const imageId = view?.imageId()
      if (saved === worn || !view || !imageId) return
      if (!worn) look.noteChange()
      const { presentation: own } = state.getState()
      if (!own) return
      worn = saved
      view.present({ ...ownLook(own), ...(saved && savedLook(saved)) })
      if (!saved) look.noteImage(imageId)
    },
    reset() {
      const view = cellView(viewportId)
      if (worn && !view?.isRebuilt) return view?.present({ ...WHOLE_IMAGE, ...savedLook(worn) })
      const { chosenWindow } = state.getState()
      const imageId = view?.imageId()
      // While the user's own window was on screen, he may have come to an image that needs another one.
      const first = imageId ? chooseWindow(chosenWindow, chosenWindow?.range, windowsOf(imageId)) : chosenWindow
      state.setState({ chosenWindow: first })
      view?.present({ ...WHOLE_IMAGE, range: first?.range })
      void look.settled()
    },
    applyStoredWindow() {
      const imageId = stackView(viewportId)?.imageId()
      const range = imageId && isMr(imageId) ? ownWindowRange(imageId) : undefined
      if (!range) return false
      state.setState({ chosenWindow: { range, from: imageId!, isGuess: false } })
      stackView(viewportId)?.present({ range })
      return true
    },
  }
  return look
}

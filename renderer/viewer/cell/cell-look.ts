/** How a cell's images are looked at. Its state keeps that, so that they come back as they were left. */
import type { StoreApi } from 'zustand/vanilla'
import { reportUsage } from '../../analytics/index.ts'
import {
  cellView, hasGreyTable, headerOfImage, initialRange, isColour, ownWindowRange, sameFraming, sameRange, stackView, tellsWindow, WHOLE_IMAGE,
  windowFromRange, type Framing, type ImageId, type Presentation, type VoiRange,
} from '../../imaging/index.ts'
import { chooseWindow, spokesmanOf, type ImageWindows } from '../state/chosen-window.ts'
import type { LoadedPresentation } from '../state/presentations.ts'
import { savedLook } from '../state/saved-look.ts'
import type { CellState } from '../state/cell-state.ts'

export type CellLook = {
  /** The window that `open` will choose for the first image; nothing where they were looked at before. */
  firstRange(imageId: ImageId, imageIds: readonly ImageId[]): VoiRange | undefined
  /** Dresses the first image of a load. */
  open(): void
  /** The stack shows another image, which may bring its own window. */
  noteImage(imageId: ImageId): void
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

function windowsOf(imageId: ImageId, imageIds: readonly ImageId[]): ImageWindows {
  const spokesman = spokesmanOf(imageIds) ?? imageId
  const stored = () => ownWindowRange(imageId)
  return {
    isItsOwn: isMr(imageId) || hasGreyTable(imageId) || isColour(imageId),
    stored,
    fitting: () => stored() ?? initialRange(tellsWindow(spokesman) ? spokesman : imageId),
    tellsWindow: () => !isColour(imageId) && (tellsWindow(imageId) || tellsWindow(spokesman)),
  }
}

const isMoved = (framing: Framing) => !sameFraming(framing, { ...framing, ...WHOLE_IMAGE })

/** Whether "Reset view" has something to do. */
export function isViewModified({ presentation, chosenWindow, rebuilt }: CellState): boolean {
  if (!presentation) return false
  const [now, first] = [presentation.range, chosenWindow?.range].map((range) => range && windowFromRange(range))
  return now?.wl !== first?.wl || now?.ww !== first?.ww || (rebuilt ? rebuilt.isMoved === true : isMoved(presentation))
}

const ownLook = ({ range, rotation, mirrored }: Presentation) => ({ range, rotation, mirrored })

export function createCellLook(viewportId: string, state: StoreApi<CellState>): CellLook {
  let worn: LoadedPresentation | undefined

  const look: CellLook = {
    firstRange: (imageId, imageIds) => (state.getState().presentation ? undefined : windowsOf(imageId, imageIds).fitting()),
    open() {
      worn = undefined
      const view = stackView(viewportId)
      const imageId = view?.imageId()
      if (!view || !imageId) return
      const { presentation = AT_FIRST, chosenWindow } = state.getState()
      const chosen = chooseWindow(chosenWindow, presentation.range, windowsOf(imageId, view.imageIds()))
      const range = chosen === chosenWindow ? presentation.range : chosen.range
      view.present({ ...presentation, range })
      state.setState({ presentation: { ...presentation, range }, chosenWindow: chosen, voi: range ? windowFromRange(range) : null })
    },
    noteImage(imageId) {
      if (worn) return
      const { chosenWindow } = state.getState()
      const view = stackView(viewportId)
      const onScreen = view?.range()
      const chosen = chooseWindow(chosenWindow, onScreen, windowsOf(imageId, view?.imageIds() ?? []))
      if (chosen === chosenWindow) return
      state.setState({ chosenWindow: chosen })
      if (sameRange(chosen.range, onScreen)) return
      view?.present({ range: chosen.range })
      if (isMr(imageId)) reportUsage({ type: 'featureUsed', feature: 'mr_window_auto' })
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
      const first = worn && !view?.isRebuilt ? savedLook(worn) : { range: state.getState().chosenWindow?.range }
      view?.present({ ...WHOLE_IMAGE, ...first })
    },
    applyStoredWindow() {
      const imageId = stackView(viewportId)?.imageId()
      const range = imageId && isMr(imageId) ? ownWindowRange(imageId) : undefined
      if (!range) return false
      state.setState({ chosenWindow: { range, isGuess: false } })
      stackView(viewportId)?.present({ range })
      return true
    },
  }
  return look
}

/** The window and camera of a cell's stack: how it looks at first, whether the user touched it, and the way back. */
import type { VoiWindow } from '#shared/window-records.ts'
import {
  headerOfImage, initialRange, ownWindowRange, rangeFromWindow, sameRange, stackView, tellsWindow, WHOLE_IMAGE,
  windowFromRange, type ImageId, type Presentation, type VoiRange,
} from '../../imaging/index.ts'
import { isViewModified } from './view-baseline.ts'

type StackLook = {
  /**
   * Dresses the image that has just been put on the stack: with the window the cell had before, or the image's own;
   * after a lost graphics context with all of the view from before.
   */
  open(wish: { readonly window: VoiWindow | null; readonly inverted: boolean; readonly before?: Presentation }): void
  /** Window events up to then are the loading's own. */
  isOpen(): boolean
  close(): void
  noteChanged(): void
  setBaseline(baseline: 'current' | null): void
  reset(): void
  /** The stack shows another image. */
  noteImage(imageId: ImageId): void
  /** The window that the MR image on screen stores; false when it has none. */
  applyOwnWindow(): boolean
}

const isMr = (imageId: ImageId) => String(headerOfImage(imageId)?.Modality).toUpperCase() === 'MR'

/** A window that went through the cell's owner came back in whole numbers. */
function isSameWindow(window: VoiWindow, range: VoiRange | undefined): boolean {
  const { wl, ww } = range ? windowFromRange(range) : { wl: NaN, ww: NaN }
  return window.wl === wl && window.ww === ww
}

export function createStackLook(viewportId: string, onModified: (isModified: boolean) => void): StackLook {
  let isOpen = false
  let baseline: Presentation | null = null
  /** The window that was last chosen for the user; as long as it is on screen, MR images may bring their own. */
  let chosen: VoiRange | undefined
  let isGuess = false

  function noteChanged(): void {
    const view = stackView(viewportId)
    if (isOpen) onModified(view !== undefined && baseline !== null && isViewModified(view.presentation(), baseline))
  }

  function choose(range: VoiRange): void {
    if (baseline) baseline = { ...baseline, range }
    chosen = range
    stackView(viewportId)?.present({ range })
  }

  return {
    open({ window, inverted, before }) {
      const view = stackView(viewportId)
      const imageId = view?.imageId()
      if (!view || !imageId) return
      const own = initialRange(imageId)
      const range = before?.range ?? (window && !isSameWindow(window, own) ? rangeFromWindow(window) : own)
      view.present({ range, inverted: before?.inverted ?? inverted, ...WHOLE_IMAGE, rotation: 0, mirrored: false })
      if (!before || !baseline) {
        baseline = view.presentation()
        chosen = sameRange(range, own) ? own : undefined
        isGuess = !tellsWindow(imageId)
      }
      if (before) view.present(before)
      isOpen = true
      noteChanged()
    },
    isOpen: () => isOpen,
    close() {
      isOpen = false
    },
    noteChanged,
    setBaseline(next) {
      baseline = (next && stackView(viewportId)?.presentation()) ?? null
      noteChanged()
    },
    reset() {
      if (!baseline) return
      const { range, zoom, centre } = baseline
      stackView(viewportId)?.present({ range, zoom, centre })
    },
    noteImage(imageId) {
      const onScreen = stackView(viewportId)?.presentation().range
      if (!isOpen || !sameRange(chosen, onScreen)) return
      const own = isGuess ? initialRange(imageId) : isMr(imageId) ? ownWindowRange(imageId) : undefined
      isGuess &&= !tellsWindow(imageId)
      if (own && !sameRange(own, onScreen)) choose(own)
    },
    applyOwnWindow() {
      const imageId = stackView(viewportId)?.imageId()
      const own = imageId && isMr(imageId) ? ownWindowRange(imageId) : undefined
      if (own) choose(own)
      return own !== undefined
    },
  }
}

/** The window and camera of a cell's stack: how it looks at first, whether the user touched it, and the way back. */
import type { VoiWindow } from '#shared/window-records.ts'
import {
  getStackViewport, headerOfImage, initialRange, ownWindowRange, rangeFromWindow, sameRange, setInverted, stackViewOf,
  tellsWindow, windowFromRange, type ImageId, type StackView, type VoiRange,
} from '../../imaging/index.ts'
import { isViewModified } from './view-baseline.ts'

type StackLook = {
  /**
   * Dresses the image that has just been put on the stack: with the window the cell had before, or the image's own;
   * after a lost graphics context with all of the view from before.
   */
  open(wish: { readonly window: VoiWindow | null; readonly inverted: boolean; readonly before?: StackView }): void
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
  let baseline: StackView | null = null
  /** The window that was last chosen for the user; as long as it is on screen, MR images may bring their own. */
  let chosen: VoiRange | undefined
  let isGuess = false

  function noteChanged(): void {
    const viewport = getStackViewport(viewportId)
    if (isOpen) onModified(viewport !== undefined && baseline !== null && isViewModified(stackViewOf(viewport), baseline))
  }

  function choose(range: VoiRange): void {
    const viewport = getStackViewport(viewportId)
    if (!viewport) return
    if (baseline) baseline = { ...baseline, range }
    chosen = range
    viewport.setProperties({ voiRange: range })
    viewport.render()
  }

  return {
    open({ window, inverted, before }) {
      const viewport = getStackViewport(viewportId)
      const imageId = viewport?.getCurrentImageId()
      if (!viewport || !imageId) return
      const own = initialRange(imageId)
      const range = before?.range ?? (window && !isSameWindow(window, own) ? rangeFromWindow(window) : own)
      viewport.resetCamera()
      viewport.setProperties({ voiRange: range })
      setInverted(viewport, before?.inverted ?? inverted)
      if (!before || !baseline) {
        baseline = stackViewOf(viewport)
        chosen = sameRange(range, own) ? own : undefined
        isGuess = !tellsWindow(imageId)
      }
      if (before) viewport.setViewPresentation(before.camera)
      viewport.render()
      isOpen = true
      noteChanged()
    },
    isOpen: () => isOpen,
    close() {
      isOpen = false
    },
    noteChanged,
    setBaseline(next) {
      const viewport = getStackViewport(viewportId)
      baseline = next && viewport ? stackViewOf(viewport) : null
      noteChanged()
    },
    reset() {
      const viewport = getStackViewport(viewportId)
      if (!viewport || !baseline) return
      viewport.setProperties({ voiRange: baseline.range })
      viewport.setViewPresentation({ zoom: baseline.camera.zoom, pan: baseline.camera.pan })
      viewport.render()
    },
    noteImage(imageId) {
      const onScreen = getStackViewport(viewportId)?.getProperties().voiRange
      if (!isOpen || !sameRange(chosen, onScreen)) return
      const own = isGuess ? initialRange(imageId) : isMr(imageId) ? ownWindowRange(imageId) : undefined
      isGuess &&= !tellsWindow(imageId)
      if (own && !sameRange(own, onScreen)) choose(own)
    },
    applyOwnWindow() {
      const imageId = getStackViewport(viewportId)?.getCurrentImageId()
      const own = imageId && isMr(imageId) ? ownWindowRange(imageId) : undefined
      if (own) choose(own)
      return own !== undefined
    },
  }
}

/** How a stack is looked at: slice, window, inversion and camera. */
import { cache, type Types } from '@cornerstonejs/core'
import type { StackViewport } from './viewports.ts'
import type { VoiRange } from '../headers/voi.ts'

export type StackView = {
  /** 0-based. */
  readonly index: number
  readonly range: VoiRange | undefined
  readonly inverted: boolean
  readonly camera: Types.ViewPresentation
}

/** Images stored with white as their lowest value are shown inverted by nature. */
function isStoredInverted(viewport: StackViewport): boolean {
  const imageId = viewport.getCurrentImageId()
  return (imageId && cache.getImage(imageId)?.invert) === true
}

/** Whether the user has inverted the image, whichever way it is stored. */
function isInverted(viewport: StackViewport): boolean {
  return (viewport.getProperties().invert === true) !== isStoredInverted(viewport)
}

export function setInverted(viewport: StackViewport, inverted: boolean): void {
  viewport.setProperties({ invert: inverted !== isStoredInverted(viewport) })
}

export function stackViewOf(viewport: StackViewport): StackView {
  return {
    index: viewport.getCurrentImageIdIndex(),
    range: viewport.getProperties().voiRange ?? undefined,
    inverted: isInverted(viewport),
    camera: viewport.getViewPresentation(),
  }
}

import { Enums, eventTarget, type Types } from '@cornerstonejs/core'
import type { ImageId } from './image-id.ts'
import { getEnabledViewport } from './viewports.ts'

/** Each image that comes on screen in the element, before it is drawn. Returns the function that stops listening. */
export function followNewImages(element: HTMLElement, onImage: (imageId: ImageId) => void): () => void {
  const heard = (event: Event) => onImage((event as CustomEvent<Types.EventTypes.StackNewImageEventDetail>).detail.imageId)
  element.addEventListener(Enums.Events.STACK_NEW_IMAGE, heard)
  return () => element.removeEventListener(Enums.Events.STACK_NEW_IMAGE, heard)
}

/** An image that a viewport asked for could not be loaded. Returns the function that stops listening. */
export function followLoadFailures(onFailure: () => void): () => void {
  eventTarget.addEventListener(Enums.Events.IMAGE_LOAD_ERROR, onFailure)
  return () => eventTarget.removeEventListener(Enums.Events.IMAGE_LOAD_ERROR, onFailure)
}

/** Draws the viewport anew and settles once the picture is on its canvas. */
export function drawViewport(viewportId: string): Promise<void> {
  const viewport = getEnabledViewport(viewportId)
  if (!viewport) return Promise.resolve()
  return new Promise((resolve) => {
    viewport.element.addEventListener(Enums.Events.IMAGE_RENDERED, () => resolve(), { once: true })
    viewport.render()
  })
}

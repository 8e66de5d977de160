import { Enums, eventTarget, type Types } from '@cornerstonejs/core'
import type { ImageId } from './image-ids.ts'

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

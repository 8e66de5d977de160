import { Enums, eventTarget, type Types } from '@cornerstonejs/core'
import type { ImageId } from '../headers/image-id.ts'
import type { VoiRange } from '../headers/voi.ts'
import { isPresenting } from './cell-view.ts'
import { isResizing } from './viewports.ts'

type ViewportListener = {
  /** Called before the acquired image is drawn. */
  readonly onImage?: (imageId: ImageId) => void
  /** Called on a rebuilt plane when another of its slices is about to be drawn. */
  readonly onRebuiltSlice?: () => void
  /** `isPresented` tells whether the program has asked for this window, and not a tool or the toolkit. */
  readonly onWindow?: (range: VoiRange, isPresented: boolean) => void
  readonly onCamera: () => void
}

/** Listens to the events that the toolkit sends on the viewport's element. Answers the function that stops this. */
export function followViewport(element: HTMLElement, viewportId: string, listener: ViewportListener): () => void {
  const end = new AbortController()
  const follow = <Detail extends { readonly viewportId: string }>(type: Enums.Events, tell: (detail: Detail) => void) => {
    const heard = (event: Event) => {
      const { detail } = event as CustomEvent<Detail>
      if (detail.viewportId === viewportId) tell(detail)
    }
    element.addEventListener(type, heard, { signal: end.signal })
  }
  follow<Types.EventTypes.StackNewImageEventDetail>(Enums.Events.STACK_NEW_IMAGE, ({ imageId }) => listener.onImage?.(imageId))
  follow<Types.EventTypes.VolumeNewImageEventDetail>(Enums.Events.VOLUME_NEW_IMAGE, () => isResizing() || listener.onRebuiltSlice?.())
  follow<Types.EventTypes.VoiModifiedEventDetail>(Enums.Events.VOI_MODIFIED, ({ range }) => range && listener.onWindow?.(range, isPresenting(viewportId)))
  follow<Types.EventTypes.CameraModifiedEventDetail>(Enums.Events.CAMERA_MODIFIED, listener.onCamera)
  return () => end.abort()
}

/** Calls back when an image that a viewport asked for could not be loaded. Answers the function that stops this. */
export function followLoadFailures(onFailure: () => void): () => void {
  eventTarget.addEventListener(Enums.Events.IMAGE_LOAD_ERROR, onFailure)
  return () => eventTarget.removeEventListener(Enums.Events.IMAGE_LOAD_ERROR, onFailure)
}

/** Calls back whenever the viewport has drawn, in the same frame, so that what the listener draws lies on that very picture. */
export function followPictures(viewportId: string, listener: () => void): () => void {
  const heard = (event: Event) => {
    if ((event as Types.EventTypes.ImageRenderedEvent).detail.viewportId === viewportId) listener()
  }
  // The window hears the event on its way to the element, which may be another one with each load.
  window.addEventListener(Enums.Events.IMAGE_RENDERED, heard, { capture: true })
  return () => window.removeEventListener(Enums.Events.IMAGE_RENDERED, heard, { capture: true })
}

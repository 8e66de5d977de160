import { Enums, eventTarget, type Types } from '@cornerstonejs/core'
import type { ImageId } from '../headers/image-id.ts'
import type { VoiRange } from '../headers/voi.ts'

type ViewportListener = {
  /** Before the image is drawn. 0-based. */
  readonly onImage: (index: number, imageId: ImageId) => void
  /** On a reformatted plane, whose slices are computed. 0-based. */
  readonly onReformatSlice: (index: number, total: number) => void
  readonly onWindow: (range: VoiRange) => void
  readonly onCamera: () => void
}

/** The toolkit sends these on the viewport's element. Returns the function that stops listening. */
export function followViewport(element: HTMLElement, viewportId: string, listener: ViewportListener): () => void {
  const end = new AbortController()
  const follow = <Detail extends { readonly viewportId: string }>(type: Enums.Events, tell: (detail: Detail) => void) => {
    const heard = (event: Event) => {
      const { detail } = event as CustomEvent<Detail>
      if (detail.viewportId === viewportId) tell(detail)
    }
    element.addEventListener(type, heard, { signal: end.signal })
  }
  follow<Types.EventTypes.StackNewImageEventDetail>(Enums.Events.STACK_NEW_IMAGE, (detail) =>
    listener.onImage(detail.imageIdIndex, detail.imageId),
  )
  follow<Types.EventTypes.VolumeNewImageEventDetail>(Enums.Events.VOLUME_NEW_IMAGE, (detail) =>
    listener.onReformatSlice(detail.imageIndex, detail.numberOfSlices),
  )
  follow<Types.EventTypes.VoiModifiedEventDetail>(Enums.Events.VOI_MODIFIED, ({ range }) => range && listener.onWindow(range))
  follow<Types.EventTypes.CameraModifiedEventDetail>(Enums.Events.CAMERA_MODIFIED, listener.onCamera)
  return () => end.abort()
}

/** An image that a viewport asked for could not be loaded. Returns the function that stops listening. */
export function followLoadFailures(onFailure: () => void): () => void {
  eventTarget.addEventListener(Enums.Events.IMAGE_LOAD_ERROR, onFailure)
  return () => eventTarget.removeEventListener(Enums.Events.IMAGE_LOAD_ERROR, onFailure)
}

/** The listener is called whenever the viewport has drawn, in that same frame: what it draws lies on that very picture. */
export function followPictures(viewportId: string, listener: () => void): () => void {
  const heard = (event: Event) => {
    if ((event as Types.EventTypes.ImageRenderedEvent).detail.viewportId === viewportId) listener()
  }
  // On its way to an element that may be another one with each load.
  window.addEventListener(Enums.Events.IMAGE_RENDERED, heard, { capture: true })
  return () => window.removeEventListener(Enums.Events.IMAGE_RENDERED, heard, { capture: true })
}

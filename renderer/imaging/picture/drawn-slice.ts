/**
 * Takes the slice that the user sees. A viewport goes to another slice at once but draws it only with the next frame of the display,
 * so while a film plays it is ahead of its canvas for a good part of the time.
 */
import type { Types } from '@cornerstonejs/core'
import { getEnabledViewport, getStackViewport } from '../stack/viewports.ts'
import { pictureOnCanvas, type ImagePicture } from './image-picture.ts'

/**
 * Calls `take` and answers what that answers. If the viewport has gone on since it drew, it stands at the drawn slice during the call,
 * so that drawings are those of that slice, and `take` gets the picture that is still on the canvas.
 */
export type DrawnSlice = <Taken>(take: (onCanvas?: ImagePicture) => Taken) => Taken

/** Call when the viewport has drawn. */
export function noteDrawnSlice(viewportId: string): DrawnSlice {
  const viewport = getEnabledViewport(viewportId)!
  const stack = getStackViewport(viewportId)
  const place = () => {
    const { position, focalPoint } = viewport.getCamera()
    return { index: viewport.getSliceIndex(), camera: { position, focalPoint } as Types.ICamera }
  }
  const goTo = ({ index, camera }: ReturnType<typeof place>) => {
    if (stack) stack['currentImageIdIndex'] = index
    viewport['setCameraNoEvent'](camera)
  }
  const drawn = place()
  const imageId = stack?.getImageIds()[drawn.index]
  return (take) => {
    // A scan may have put further images before this one.
    const index = stack ? stack.getImageIds().indexOf(imageId ?? '') : drawn.index
    const now = place()
    if (getEnabledViewport(viewportId) !== viewport || index < 0 || index === now.index) return take()
    goTo({ ...drawn, index })
    try {
      return take(pictureOnCanvas(viewport.canvas))
    } finally {
      goTo(now)
    }
  }
}

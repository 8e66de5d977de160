import { Enums, eventTarget, triggerEvent, type StackViewport } from '@cornerstonejs/core'
import { pause } from '../../ui/index.ts'
import { dropHalfDrawn } from '../annotations/annotation-events.ts'
import { UnreadableImageError } from '../decoding/unreadable-image.ts'
import { fileIdOf, frameIndexOf, type ImageId } from '../headers/image-id.ts'
import { isImageLoaded, loadImage } from '../files/image-loader.ts'
import { frame, framingOf, orientationOf } from './camera.ts'

/**
 * The slices of which one is to be shown, best first: the one asked for, those beyond it in the direction of the move, then
 * those on the way to it.
 */
export function slicesToTry(from: number, to: number, count: number): number[] {
  const step = to < from ? -1 : 1
  const slices: number[] = []
  for (let slice = to; slice >= 0 && slice < count; slice += step) slices.push(slice)
  for (let slice = to - step; slice !== from && slice >= 0 && slice < count; slice -= step) slices.push(slice)
  return slices
}

/** The wheel asks for an image that is not loaded once it has rested for this long, so that those it only passes are not read. */
const REST_MS = 40

/**
 * Makes a viewport load an image before it moves to its slice. The toolkit moves first, and until the image arrives,
 * index, annotations and readout would belong to another image than the picture. An image that cannot be loaded is
 * passed over. While moves overtake each other, what arrives is shown as long as nothing newer is on screen.
 */
export function showSlicesOnceLoaded(viewport: StackViewport): void {
  const show = viewport.setImageIdIndex.bind(viewport)
  let lastMove = 0
  let shownMove = 0

  async function firstLoadable(imageIds: readonly ImageId[]): Promise<ImageId | undefined> {
    /** How many frames a file has that claims more, which may be thousands. */
    const framesHeld = new Map<ImageId, number>()
    for (const imageId of imageIds) {
      if (frameIndexOf(imageId) >= (framesHeld.get(fileIdOf(imageId)) ?? Infinity)) continue
      try {
        await loadImage(imageId)
        return imageId
      } catch (error) {
        // Callers such as the wheel do not wait for an answer. Whoever fills the stack listens to this event.
        triggerEvent(eventTarget, Enums.Events.IMAGE_LOAD_ERROR, { imageId, error })
        if (error instanceof UnreadableImageError && error.framesHeld !== undefined) framesHeld.set(fileIdOf(imageId), error.framesHeld)
      }
    }
    return undefined
  }

  async function moveTo(index: number, restMs = 0): Promise<ImageId> {
    const from = viewport.getCurrentImageIdIndex()
    const imageIds = viewport.getImageIds()
    const aimed = imageIds[index]
    if (aimed === undefined) return viewport.getCurrentImageId()
    const move = ++lastMove
    viewport['targetImageIdIndex'] = index
    if (index === from) {
      // The user came back to this slice before the next image was there, so older moves must not leave it any more.
      shownMove = move
      return viewport.getCurrentImageId()
    }
    const toTry = slicesToTry(from, index, imageIds.length).map((slice) => imageIds[slice]!)
    if (restMs > 0 && !isImageLoaded(aimed)) {
      await pause(restMs)
      if (move !== lastMove || viewport.isDisabled) return viewport.getCurrentImageId()
    }
    const imageId = await firstLoadable(toTry)
    if (move === lastMove) viewport['targetImageIdIndex'] = viewport.getCurrentImageIdIndex()
    // The images of the stack may have changed meanwhile, and with them the index of this one.
    const slice = imageId === undefined ? -1 : viewport.getImageIds().indexOf(imageId)
    if (move < shownMove || viewport.isDisabled || slice < 0) return viewport.getCurrentImageId()
    shownMove = move
    const target = viewport.getTargetImageIdIndex()
    const turned = viewport.getRotation() ? framingOf(viewport) : undefined
    dropHalfDrawn(viewport.id)
    const shown = show(slice)
    if (move < lastMove) viewport['targetImageIdIndex'] = target
    await shown
    // The toolkit forgets that a turned image of another shape fits differently. The image may have been turned as it arrived.
    if (turned) frame(viewport, { ...turned, ...orientationOf(viewport) })
    return shown
  }

  viewport.setImageIdIndex = (index) => moveTo(index)
  // The toolkit's own way keeps the wheel's wish where newer moves and arriving images know nothing of it, and would overrule them.
  viewport.scroll = (slices) => {
    const last = viewport.getImageIds().length - 1
    void moveTo(Math.max(0, Math.min(last, viewport.getTargetImageIdIndex() + slices)), REST_MS)
  }
}

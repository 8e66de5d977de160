/**
 * The images of a stack viewport, changed in place. The toolkit can only set a whole new stack, which blanks the
 * canvas, forgets window, flips and slice, and costs more with each image. So its own list is edited here, and
 * nowhere else; the picture on screen stays untouched.
 */
import { Enums, eventTarget, triggerEvent, utilities, type StackViewport } from '@cornerstonejs/core'
import type { ImageId } from '../headers/image-id.ts'
import { loadImage } from '../files/image-loader.ts'

type ToolkitStack = {
  imageIds: ImageId[]
  readonly imageKeyToIndexMap: Map<string, number>
  currentImageIdIndex: number
  targetImageIdIndex: number
}

const toolkitStackOf = (viewport: StackViewport): ToolkitStack => viewport as unknown as ToolkitStack

/** Where an image stands after the list changed: at its own place, else where its nearest surviving neighbour is. */
export function indexAfterChange(before: readonly ImageId[], after: readonly ImageId[], index: number): number {
  const places = new Map(after.map((id, place) => [id, place]))
  for (let distance = 0; distance < before.length; distance++) {
    for (const neighbour of [index + distance, index - distance]) {
      const place = places.get(before[neighbour] ?? '')
      if (place !== undefined) return place
    }
  }
  return 0
}

/** The image on screen stays on screen; when it is no longer on the stack, its nearest neighbour takes its place. */
export function replaceStackImages(viewport: StackViewport, imageIds: readonly ImageId[]): void {
  const stack = toolkitStackOf(viewport)
  const before = stack.imageIds
  const shown = before[stack.currentImageIdIndex]
  const current = indexAfterChange(before, imageIds, stack.currentImageIdIndex)
  const target = indexAfterChange(before, imageIds, stack.targetImageIdIndex)

  stack.imageIds = [...imageIds]
  stack.imageKeyToIndexMap.clear()
  for (const [index, id] of imageIds.entries()) {
    stack.imageKeyToIndexMap.set(id, index)
    stack.imageKeyToIndexMap.set(utilities.imageIdToURI(id), index)
  }
  stack.targetImageIdIndex = target
  if (imageIds[current] === shown) {
    stack.currentImageIdIndex = current
  } else if (imageIds.length > 0) {
    // No index fits the picture on screen any more, so that showing its neighbour counts as a change.
    stack.currentImageIdIndex = -1
    void viewport.setImageIdIndex(current)
  }
}

/** Where to look for a picture: at the slice asked for, further on in the direction of the move, then on the way there. */
export function placesToTry(from: number, to: number, count: number): number[] {
  const step = to < from ? -1 : 1
  const places: number[] = []
  for (let place = to; place >= 0 && place < count; place += step) places.push(place)
  for (let place = to - step; place !== from && place >= 0 && place < count; place -= step) places.push(place)
  return places
}

/**
 * The toolkit moves to a slice before its image is there: until then index, annotations and readout would belong
 * to another image than the picture. So the image is loaded first, and one that cannot be loaded is passed over.
 * While moves overtake each other, what arrives is shown as long as nothing newer is on screen.
 */
export function showSlicesOnceLoaded(viewport: StackViewport): void {
  const stack = toolkitStackOf(viewport)
  const show = viewport.setImageIdIndex.bind(viewport)
  let lastMove = 0
  let shownMove = 0

  async function firstLoadable(places: readonly number[]): Promise<ImageId | undefined> {
    for (const imageId of places.map((place) => stack.imageIds[place]!)) {
      try {
        await loadImage(imageId)
        return imageId
      } catch (error) {
        // Callers such as the wheel do not wait for an answer; whoever fills the stack listens to this.
        triggerEvent(eventTarget, Enums.Events.IMAGE_LOAD_ERROR, { imageId, error })
      }
    }
    return undefined
  }

  viewport.setImageIdIndex = async (index) => {
    const move = ++lastMove
    const from = stack.currentImageIdIndex
    if (stack.imageIds[index] === undefined || index === from) return viewport.getCurrentImageId()
    stack.targetImageIdIndex = index
    const imageId = await firstLoadable(placesToTry(from, index, stack.imageIds.length))
    if (move === lastMove) stack.targetImageIdIndex = stack.currentImageIdIndex
    // The stack may have changed meanwhile.
    const place = imageId === undefined ? -1 : stack.imageIds.indexOf(imageId)
    if (move < shownMove || viewport.isDisabled || place < 0) return viewport.getCurrentImageId()
    shownMove = move
    const target = stack.targetImageIdIndex
    const shown = show(place)
    if (move < lastMove) stack.targetImageIdIndex = target
    return shown
  }
}

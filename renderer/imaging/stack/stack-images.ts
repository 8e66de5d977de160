/**
 * The images of a stack viewport, changed in place. The toolkit can only set a whole new stack, which blanks the
 * canvas, forgets window, flips and slice, and costs more with each image. So its own list is edited here, and
 * nowhere else; the picture on screen stays untouched.
 */
import { utilities } from '@cornerstonejs/core'
import type { ImageId } from '../headers/image-id.ts'
import { toolkitStackOf } from './loaded-slices.ts'
import { getStackViewport } from './viewports.ts'

/** Where an image stands after the list changed: at its own place, else where its nearest surviving neighbour is. */
export function indexAfterChange(before: readonly ImageId[], after: readonly ImageId[], index: number): number {
  const own = after.indexOf(before[index] ?? '')
  if (own >= 0) return own
  const places = new Map(after.map((id, place) => [id, place]))
  for (let distance = 0; distance < before.length; distance++) {
    for (const neighbour of [index + distance, index - distance]) {
      const place = places.get(before[neighbour] ?? '')
      if (place !== undefined) return place
    }
  }
  return 0
}

/** The toolkit's index of a stack, made when it looks for an image: a scan changes a stack many times before that. */
class PlacesOnDemand extends Map<string, number> {
  #imageIds: readonly ImageId[]

  constructor(imageIds: readonly ImageId[]) {
    super()
    this.#imageIds = imageIds
  }

  #fill(): void {
    for (const [index, id] of this.#imageIds.entries()) this.set(id, index).set(utilities.imageIdToURI(id), index)
    this.#imageIds = []
  }

  override get(key: string) {
    this.#fill()
    return super.get(key)
  }

  override has(key: string) {
    this.#fill()
    return super.has(key)
  }

  override clear() {
    this.#imageIds = []
    super.clear()
  }
}

/** The image on screen stays on screen; when it is no longer on the stack, its nearest neighbour takes its place. */
export function replaceStackImages(viewportId: string, imageIds: readonly ImageId[]): void {
  const viewport = getStackViewport(viewportId)
  if (!viewport || viewport.getImageIds().length === 0) return
  const stack = toolkitStackOf(viewport)
  const before = stack.imageIds
  const shown = before[stack.currentImageIdIndex]
  const current = indexAfterChange(before, imageIds, stack.currentImageIdIndex)
  const target = indexAfterChange(before, imageIds, stack.targetImageIdIndex)

  stack.imageIds = [...imageIds]
  stack.imageKeyToIndexMap = new PlacesOnDemand(imageIds)
  stack.targetImageIdIndex = target
  if (imageIds[current] === shown) {
    stack.currentImageIdIndex = current
  } else if (imageIds.length > 0) {
    // No index fits the picture on screen any more, so that showing its neighbour counts as a change.
    stack.currentImageIdIndex = -1
    void viewport.setImageIdIndex(current)
  }
}

/** A cell's first images, one of which comes on screen at once. Window, camera and inversion begin anew. */
export async function setStackImages(viewportId: string, imageIds: readonly ImageId[], index: number): Promise<void> {
  await getStackViewport(viewportId)?.setStack([...imageIds], index)
}

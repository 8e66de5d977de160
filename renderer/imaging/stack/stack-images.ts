/**
 * Changes the images of a stack viewport in place. The toolkit can only set a whole new stack, which blanks the canvas,
 * forgets window, flips and slice, and costs more with each image. So its own list is edited, here and nowhere else,
 * and the picture on screen stays untouched.
 */
import { utilities } from '@cornerstonejs/core'
import type { ImageId } from '../headers/image-id.ts'
import { getStackViewport } from './viewports.ts'

/**
 * The index of an image after the list has changed. Where the image has gone, it is that of its nearest neighbour that
 * is left.
 */
export function indexAfterChange(before: readonly ImageId[], after: readonly ImageId[], index: number): number {
  const own = after.indexOf(before[index] ?? '')
  if (own >= 0) return own
  const indexes = new Map(after.map((id, index) => [id, index]))
  for (let distance = 0; distance < before.length; distance++) {
    for (const neighbour of [index + distance, index - distance]) {
      const found = indexes.get(before[neighbour] ?? '')
      if (found !== undefined) return found
    }
  }
  return 0
}

/**
 * The toolkit finds images of a stack in this map. It is filled only when it is first asked, since a scan may change a
 * stack many times before that.
 */
class IndexOnDemand extends Map<string, number> {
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

/** The image on screen stays there. If it is no longer in the list, its nearest neighbour is shown instead. */
export function replaceStackImages(viewportId: string, imageIds: readonly ImageId[]): void {
  const viewport = getStackViewport(viewportId)
  const before = viewport?.getImageIds() ?? []
  if (!viewport || before.length === 0) return
  const shown = viewport.getCurrentImageId()
  const current = indexAfterChange(before, imageIds, viewport.getCurrentImageIdIndex())
  const target = indexAfterChange(before, imageIds, viewport.getTargetImageIdIndex())

  viewport['imageIds'] = [...imageIds]
  viewport['imageKeyToIndexMap'] = new IndexOnDemand(imageIds)
  viewport['targetImageIdIndex'] = target
  if (imageIds[current] === shown) {
    viewport['currentImageIdIndex'] = current
  } else if (imageIds.length > 0) {
    // The picture on screen has left the stack. The toolkit would do nothing if it were asked for the index that it believes
    // to show, so it is told that it shows none.
    viewport['currentImageIdIndex'] = -1
    void viewport.setImageIdIndex(current)
  }
}

/** Gives a cell its first images and shows one of them at once. Window, camera and inversion begin anew. */
export async function setStackImages(viewportId: string, imageIds: readonly ImageId[], index: number): Promise<void> {
  await getStackViewport(viewportId)?.setStack([...imageIds], index)
}

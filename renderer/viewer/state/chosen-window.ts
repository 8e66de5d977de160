/**
 * The window that was last chosen for the user. As long as it is on screen, images may bring their own; what the user
 * sets stays.
 */
import { sameRange, type ImageId, type VoiRange } from '../../imaging/index.ts'

export type ChosenWindow = {
  readonly range: VoiRange | undefined
  /** The image that the window was made for. */
  readonly from: ImageId
  /** That image says nothing of a window for others, such as the empty first slice of a head, or one in colour. */
  readonly isGuess: boolean
}

/** What is known of the window of an image that comes on screen. */
export type ImageWindows = {
  readonly imageId: ImageId
  /** The image that speaks for it: itself where it brings its own window, as each radiograph and each MR image does. */
  readonly spokesman: ImageId
  /** Whether the other image has the same spokesman. */
  isLike(other: ImageId): boolean
  /** Whether a scan may still find images, and with them another spokesman. */
  readonly isGrowing: boolean
  /** False for one that is not loaded, too. */
  tellsWindow(imageId: ImageId): boolean
  /** The window that the file stores, else what fits the values. */
  windowOf(imageId: ImageId): VoiRange | undefined
}

/** The same object comes back where the window stays as it is. */
export function chooseWindow(chosen: ChosenWindow | undefined, onScreen: VoiRange | undefined, image: ImageWindows): ChosenWindow {
  const { imageId, spokesman, isLike, isGrowing, tellsWindow, windowOf } = image
  if (chosen && !sameRange(chosen.range, onScreen)) return chosen
  const isShared = chosen !== undefined && !chosen.isGuess && (chosen.from === spokesman || isLike(chosen.from))
  // While the series grows, its middle moves with each new image, but the picture is to change once at most.
  if (isShared && (chosen.from === spokesman || isGrowing || !tellsWindow(spokesman))) return chosen
  const from = tellsWindow(spokesman) ? spokesman : imageId
  return { range: windowOf(from), from, isGuess: !tellsWindow(from) }
}

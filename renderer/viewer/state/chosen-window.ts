/**
 * Chooses the window for the image that comes on screen. Once the user has set a window himself, it stays for all images.
 */
import { sameRange, type ImageId, type VoiRange } from '../../imaging/index.ts'

/** The window that the program has chosen last. If another one is on screen, the user has set it. */
export type ChosenWindow = {
  readonly range: VoiRange | undefined
  /** The image that the window was made for. */
  readonly from: ImageId
  /** Whether the file of that image states the window. It then serves the whole volume. */
  readonly isStored: boolean
  /** Set if the window does not suit other images, as that of the empty first slice of a head or of an image in colour. */
  readonly isGuess: boolean
}

/** What is known of the window of an image that comes on screen. */
export type ImageWindows = {
  readonly imageId: ImageId
  /**
   * The image whose window this one takes if its own file states none that suits all slices. It is the image itself if no other window
   * suits it, as with radiographs and MR images. Empty as long as the images have not been read of which one will be it.
   */
  readonly spokesman: ImageId
  /** Whether another image takes its window from the same spokesman. */
  isLike(other: ImageId): boolean
  /** Whether the scan may still find images, so that another one may become the spokesman. */
  readonly isGrowing: boolean
  /** Whether the file of a loaded image states a window that suits all slices. */
  storesWindow(imageId: ImageId): boolean
  /** Whether the image is loaded and has a window that suits others. */
  tellsWindow(imageId: ImageId): boolean
  /** The window that is stored in the file. If there is none, it is one that fits the values. */
  windowOf(imageId: ImageId): VoiRange | undefined
}

/** Answers `chosen` itself if the window on screen is to stay. */
export function chooseWindow(chosen: ChosenWindow | undefined, onScreen: VoiRange | undefined, image: ImageWindows): ChosenWindow {
  const { imageId, spokesman, isLike, isGrowing, storesWindow, tellsWindow, windowOf } = image
  if (chosen && !sameRange(chosen.range, onScreen)) return chosen
  const isShared = chosen !== undefined && !chosen.isGuess && (chosen.from === spokesman || isLike(chosen.from))
  // While the scan finds images, the one in the middle changes again and again. The window must not change each time.
  if (isShared && (chosen.isStored || chosen.from === spokesman || isGrowing || !tellsWindow(spokesman))) return chosen
  const from = storesWindow(imageId) || !tellsWindow(spokesman) ? imageId : spokesman
  return { range: windowOf(from), from, isStored: storesWindow(from), isGuess: !tellsWindow(from) }
}

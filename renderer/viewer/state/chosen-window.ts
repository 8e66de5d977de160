/**
 * The window that was last chosen for the user. As long as it is on screen, images may bring their own; what the user
 * sets stays.
 */
import { sameRange, type VoiRange } from '../../imaging/index.ts'

/** Where images store no window, the one in the middle speaks for all of them, as on the picture of the series. */
export const spokesmanOf = <Image>(images: readonly Image[]): Image | undefined => images[(images.length - 1) >> 1]

export type ChosenWindow = {
  readonly range: VoiRange | undefined
  /** From an image that says nothing of a window for the others, such as the empty first slice of a head, or one in colour. */
  readonly isGuess: boolean
}

/** What an image says of its window. Functions, since most images are never asked. */
export type ImageWindows = {
  /** Whether what it stores is for this image alone: scanners write a window of its own into each MR image. */
  readonly isItsOwn: boolean
  stored(): VoiRange | undefined
  /** The stored one, else what fits its values. */
  fitting(): VoiRange | undefined
  tellsWindow(): boolean
}

/** For an image that comes on screen. The same object comes back where the window stays as it is. */
export function chooseWindow(
  chosen: ChosenWindow | undefined,
  onScreen: VoiRange | undefined,
  image: ImageWindows,
): ChosenWindow {
  if (!chosen) return { range: image.fitting(), isGuess: !image.tellsWindow() }
  if (!sameRange(chosen.range, onScreen)) return chosen
  if (chosen.isGuess) return { range: image.fitting() ?? chosen.range, isGuess: !image.tellsWindow() }
  const stored = image.isItsOwn ? image.stored() : undefined
  return stored && !sameRange(stored, onScreen) ? { range: stored, isGuess: !image.tellsWindow() } : chosen
}

/** Finds the window with which planes through a volume are first shown, in a cell as in the windows for a volume. */
import { isCt } from '#shared/images/modality.ts'
import { textOf } from '../headers/header-values.ts'
import { headerOfImage } from '../headers/image-header.ts'
import type { ImageId } from '../headers/image-id.ts'
import { initialRange } from '../headers/initial-window.ts'
import type { VoiRange } from '../headers/voi.ts'
import type { VolumeImage } from '../voxels/volume-images.ts'

export type MiddleImage = {
  readonly imageId: ImageId
  /** The window that its file asks for, or else one that fits its values. */
  readonly range: VoiRange | undefined
  readonly isCt: boolean
}

/** The image in the middle of a series. Where it cannot be read, its nearest neighbour stands for it. */
export function middleOfSeries(images: readonly VolumeImage[]): MiddleImage | undefined {
  const middle = (images.length - 1) >> 1
  const away = (index: number) => Math.abs(index - middle)
  const nearest = [...images.keys()].filter((index) => images[index]!.image).toSorted((a, b) => away(a) - away(b))[0]
  if (nearest === undefined) return undefined
  const { imageId, image } = images[nearest]!
  return { imageId, range: initialRange(imageId, image), isCt: isCt(textOf(headerOfImage(imageId)?.Modality)) }
}

/** The window of the acquired images on screen, and whether the user has set it. */
type ShownWindow = { readonly range: VoiRange | undefined; readonly isChosen: boolean }

/**
 * The user's own window goes first. Without one, that of any CT slice will do, for Hounsfield units mean the same on all of them.
 * In other series each slice may have a window of its own, and the first one often shows only noise. That of the middle slice
 * suits the volume best.
 */
export function firstRange(middle: MiddleImage | undefined, shown: ShownWindow | undefined): VoiRange | undefined {
  return (shown?.isChosen || middle?.isCt ? shown?.range : undefined) ?? middle?.range ?? shown?.range
}

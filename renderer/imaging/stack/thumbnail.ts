/**
 * Makes small pictures of images. They are drawn from the decoded pixels, so that nothing about the image on screen
 * changes.
 */
import type { Types } from '@cornerstonejs/core'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { headerOfImage } from '../headers/image-header.ts'
import type { ImageId } from '../headers/image-id.ts'
import { dropStoredPixels, imageIdsForInstance } from '../files/image-ids.ts'
import { decodeWithoutCaching } from '../files/image-loader.ts'
import { coloursOf } from './plain-picture.ts'
import { enabledViewportIds, getStackViewport } from './viewports.ts'
import { initialRange } from '../headers/initial-window.ts'

/** For each pixel of the picture so many values are read in each direction. With fewer, thin lines of a film are missing. */
const SAMPLES_ACROSS = 32

type Raster = {
  readonly pixels: ArrayLike<number>
  readonly columns: number
  readonly rows: number
  /** The values of each pixel: 1 for grey, 3 for colour. */
  readonly components: number
  /** The height of a pixel divided by its width. */
  readonly aspect: number
}

/** The middle square of an image, reduced to `side` pixels on each side. Each is the mean of the pixels that it stands for. */
export function shrinkToSquare({ pixels, columns, rows, components, aspect }: Raster, side: number): Float32Array {
  const edge = Math.min(columns, rows * aspect)
  const width = edge / side
  const height = edge / aspect / side
  const left = (columns - edge) / 2
  const top = (rows - edge / aspect) / 2
  const across = Math.min(SAMPLES_ACROSS, Math.ceil(width))
  const down = Math.min(SAMPLES_ACROSS, Math.ceil(height))
  const means = new Float32Array(side * side * components)
  let at = 0
  for (let y = 0; y < side; y++) {
    for (let x = 0; x < side; x++) {
      for (let component = 0; component < components; component++) {
        let sum = 0
        for (let j = 0; j < down; j++) {
          const row = Math.floor(top + (y + (j + 0.5) / down) * height)
          for (let i = 0; i < across; i++) {
            const column = Math.floor(left + (x + (i + 0.5) / across) * width)
            sum += pixels[(row * columns + column) * components + component]!
          }
        }
        means[at++] = sum / (across * down)
      }
    }
  }
  return means
}

function draw(image: Types.IImage, side: number): ImageData {
  const { columns, rows, rowPixelSpacing, columnPixelSpacing, color } = image
  const pixels = image.getPixelData()
  // Some files hold more bytes behind their last pixel.
  const components = color ? Math.floor(pixels.length / (columns * rows)) : 1
  if (pixels.length < columns * rows || components > 4 || components === 2) throw new Error(`${pixels.length} values for ${columns} × ${rows} pixels`)
  const means = shrinkToSquare({ pixels, columns, rows, components, aspect: rowPixelSpacing / columnPixelSpacing || 1 }, side)
  return new ImageData(coloursOf(means, image, initialRange(image.imageId, image)!), side)
}

/** The stored pixels of a file with many frames are kept only while a cell may show them. */
function dropUnlessShown(imageId: ImageId): void {
  const isShown = enabledViewportIds().some((id) => getStackViewport(id)?.getImageIds().includes(imageId))
  if (!isShown) dropStoredPixels(imageId, true)
}

/** The middle square of one frame, counted from 0, in the window that its file asks for. */
export async function thumbnailOf(instance: InstanceRecord, frame: number, side: number): Promise<ImageData> {
  const ids = await imageIdsForInstance(instance)
  const imageId = ids[frame] ?? ids[0]!
  const image = await decodeWithoutCaching(imageId)
  // The header has gone: another series came on screen meanwhile, and files of series that are not shown gave their
  // memory back.
  if (!headerOfImage(imageId)) return thumbnailOf(instance, frame, side)
  // This must wait, because a cell that has just been told that the file was read takes its pixels at this very moment.
  setTimeout(dropUnlessShown, 0, imageId)
  return draw(image, side)
}

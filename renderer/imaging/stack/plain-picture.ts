/** Draws decoded images without the toolkit and its graphics, but so that they look the same. */
import { cache, type Types } from '@cornerstonejs/core'
import { greyCurveOf, shadeAt } from '../headers/grey-curve.ts'
import { headerOfImage } from '../headers/image-header.ts'
import type { ImageId } from '../headers/image-id.ts'
import type { VoiRange } from '../headers/voi.ts'

/** Answers red, green, blue and opacity for values of the image, which may be means of several pixels. */
export function coloursOf(values: ArrayLike<number>, image: Types.IImage, { lower, upper }: VoiRange): Uint8ClampedArray<ArrayBuffer> {
  const components = image.color ? image.numberOfComponents : 1
  const colours = new Uint8ClampedArray((values.length / components) * 4).fill(255)
  const curve = image.color ? 'line' : greyCurveOf(headerOfImage(image.imageId))
  const brightnessOf = (value: number) => {
    const shade = shadeAt((value - lower) / (upper - lower), curve)
    return (image.invert ? 1 - shade : shade) * 255
  }
  for (let from = 0, to = 0; from < values.length; from += components, to += 4) {
    if (image.color) {
      for (let part = 0; part < 3; part++) colours[to + part] = brightnessOf(values[from + part]!)
    } else {
      colours[to] = colours[to + 1] = colours[to + 2] = brightnessOf(values[from]!)
    }
  }
  return colours
}

/** With more pixels than this the toolkit is as quick. */
const MOST_PIXELS = 2 ** 21

/** Draws the image pixel by pixel. Answers undefined for one whose pixels are no squares, or too many. */
export function plainPicture(imageId: ImageId, range: VoiRange): HTMLCanvasElement | undefined {
  const image = cache.getImage(imageId)
  if (!image || image.rowPixelSpacing !== image.columnPixelSpacing || image.rows * image.columns > MOST_PIXELS) return undefined
  const canvas = document.createElement('canvas')
  canvas.width = image.columns
  canvas.height = image.rows
  canvas.getContext('2d', { willReadFrequently: true })!.putImageData(new ImageData(coloursOf(image.getPixelData(), image, range), image.columns), 0, 0)
  return canvas
}

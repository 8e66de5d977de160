import { overlaysOfImage, type CellView, type OverlayPlane } from '../../imaging/index.ts'

/** The colour differs from all greys, and from the colours in which the user draws. */
const OVERLAY_COLOR = [126, 231, 135, 255]

/** Converts from pixels of the image to px of the cell, in the form that a canvas takes. */
type Matrix = readonly [number, number, number, number, number, number]

type OverlayPictures = { readonly planes: readonly OverlayPlane[]; readonly pictures: readonly HTMLCanvasElement[] }

/** A picture of an overlay plane, in which each point that is set is one pixel. */
function pictureOf({ rows, columns, bits }: OverlayPlane): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = columns
  canvas.height = rows
  const picture = new ImageData(columns, rows)
  for (const [at, eight] of bits.entries()) {
    for (let bit = 0; eight >> bit && at * 8 + bit < rows * columns; bit++) {
      if ((eight >> bit) & 1) picture.data.set(OVERLAY_COLOR, (at * 8 + bit) * 4)
    }
  }
  canvas.getContext('2d')!.putImageData(picture, 0, 0)
  return canvas
}

/** Answers `before` if the overlays are still the same, so that pictures are made once for each image. */
export function overlayPictures(view: CellView | undefined, before?: OverlayPictures): OverlayPictures {
  const planes = overlaysOfImage(view?.imageId() ?? '')
  return planes === before?.planes ? before : { planes, pictures: planes.map(pictureOf) }
}

/** How the image lies in the cell. Undefined if no acquired image is on screen. */
export function matrixOfImage(view: CellView | undefined): Matrix | undefined {
  const [origin, right, below] = [view?.placeOfPixel(0, 0), view?.placeOfPixel(1, 0), view?.placeOfPixel(0, 1)]
  if (!origin || !right || !below) return undefined
  const [x, y] = origin
  return [right[0] - x, right[1] - y, below[0] - x, below[1] - y, x, y]
}

export function drawOverlays(context: CanvasRenderingContext2D, { planes, pictures }: OverlayPictures, matrix: Matrix): void {
  context.save()
  context.transform(...matrix)
  const { a, b } = context.getTransform()
  // In a small image, smoothing keeps thin lines from getting lost between two pixels. In a large one, points stay square.
  context.imageSmoothingEnabled = Math.hypot(a, b) < 1
  context.imageSmoothingQuality = 'high'
  for (const [index, { x, y }] of planes.entries()) context.drawImage(pictures[index]!, x, y)
  context.restore()
}

import { overlaysOfImage, type CellView, type OverlayPlane } from '../../imaging/index.ts'

/** Stands out from greys, and from what the user draws. */
const OVERLAY_COLOR = [126, 231, 135, 255]

/** From pixels of the image to px of the cell, as a canvas takes it. */
type Place = readonly [number, number, number, number, number, number]

type OverlayPictures = { readonly planes: readonly OverlayPlane[]; readonly pictures: readonly HTMLCanvasElement[] }

/** The set points of a plane, each one pixel. */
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

/** The same pictures come back for the same image. */
export function overlayPictures(view: CellView | undefined, before?: OverlayPictures): OverlayPictures {
  const planes = overlaysOfImage(view?.imageId() ?? '')
  return planes === before?.planes ? before : { planes, pictures: planes.map(pictureOf) }
}

export function placeOfImage(view: CellView | undefined): Place | undefined {
  const [origin, right, below] = [view?.placeOfPixel(0, 0), view?.placeOfPixel(1, 0), view?.placeOfPixel(0, 1)]
  if (!origin || !right || !below) return undefined
  const [x, y] = origin
  return [right[0] - x, right[1] - y, below[0] - x, below[1] - y, x, y]
}

export function drawOverlays(context: CanvasRenderingContext2D, { planes, pictures }: OverlayPictures, place: Place): void {
  context.save()
  context.transform(...place)
  const { a, b } = context.getTransform()
  // Seen from afar a thin line must not fall between two pixels; close by each point is a square.
  context.imageSmoothingEnabled = Math.hypot(a, b) < 1
  context.imageSmoothingQuality = 'high'
  for (const [index, { x, y }] of planes.entries()) context.drawImage(pictures[index]!, x, y)
  context.restore()
}

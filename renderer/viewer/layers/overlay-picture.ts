import type { OverlayPlane } from '../../imaging/index.ts'

/** Stands out from greys, and from what the user draws. */
const OVERLAY_COLOR = [126, 231, 135, 255]

/** The set points of a plane, each one pixel. */
export function overlayPicture({ rows, columns, bits }: OverlayPlane): HTMLCanvasElement {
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

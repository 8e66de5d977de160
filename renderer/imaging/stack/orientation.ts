/**
 * How an image is turned: it is first mirrored left to right, or not, and then rotated. Every sequence of turns and
 * flips comes down to one of these.
 */
export type Orientation = {
  /** By how many degrees the image is rotated clockwise, from 0 to below 360. */
  readonly rotation: number
  readonly mirrored: boolean
}

const within = (degrees: number) => ((degrees % 360) + 360) % 360

/** Rotates clockwise, as the user sees it. */
export function rotatedBy({ rotation, mirrored }: Orientation, degrees: number): Orientation {
  return { rotation: within(rotation + degrees), mirrored }
}

/** Swaps left and right, or top and bottom, on screen, however the image is turned. */
export function flipped({ rotation, mirrored }: Orientation, axis: 'horizontal' | 'vertical'): Orientation {
  return { rotation: within((axis === 'vertical' ? 180 : 0) - rotation), mirrored: !mirrored }
}

/** How an image is turned: first mirrored, left to right, or not; then rotated clockwise. Every turn and flip ends in one of these. */
export type Orientation = {
  /** 0 to below 360 degrees. */
  readonly rotation: number
  readonly mirrored: boolean
}

const within = (degrees: number) => ((degrees % 360) + 360) % 360

/** Clockwise, as the user sees it. */
export function rotatedBy({ rotation, mirrored }: Orientation, degrees: number): Orientation {
  return { rotation: within(rotation + degrees), mirrored }
}

/** Left and right, or top and bottom, change places on screen, however the image is turned. */
export function flipped({ rotation, mirrored }: Orientation, axis: 'horizontal' | 'vertical'): Orientation {
  return { rotation: within((axis === 'vertical' ? 180 : 0) - rotation), mirrored: !mirrored }
}

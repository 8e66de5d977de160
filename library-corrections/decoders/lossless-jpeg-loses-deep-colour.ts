import type { Correction } from '../correction.ts'

/**
 * The decoder of lossless JPEG takes colour of more than 8 bits for grey: such an image is a strip of false colours above
 * black.
 */
export const losslessJpegLosesDeepColour: Correction = {
  '@cornerstonejs/jpeg-lossless-decoder-js/release/lossless.js': [
    ['this.numBytes === 1) {\n        if (this.numComp === 3)', 'true) {\n        if (this.numComp === 3)'],
  ],
}

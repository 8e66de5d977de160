import type { Correction } from '../correction.ts'

/**
 * Where a lossless JPEG breaks off, its decoder leaves the rest black and says nothing: the lower half of a slice is missing
 * as if there were no body. The image must be called damaged instead. Some writers leave out pixels of the last row, which
 * is no reason to refuse theirs.
 */
export const halfALosslessJpegPassesForWhole: Correction = {
  '@cornerstonejs/jpeg-lossless-decoder-js/release/lossless.js': [
    ['this.index += 1;', 'if (++this.index > this.buffer.length + 2) throw new Error("The picture ends early");'],
    ['return this.outputData;', 'if (this.yLoc < this.yDim - 1) throw new Error("The picture ends early"); return this.outputData;'],
  ],
}

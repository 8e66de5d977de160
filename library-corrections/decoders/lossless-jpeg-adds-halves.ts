import type { Correction } from '../correction.ts'

/**
 * Lossless JPEG may foretell a pixel from the mean of two neighbours, which the standard rounds down. The decoder keeps the
 * half, which goes wrong where pixels are below zero: others beside them come out tens of thousands off, as spots and streaks.
 */
export const losslessJpegAddsHalves: Correction = {
  '@cornerstonejs/jpeg-lossless-decoder-js/release/lossless.js': [['this.getPreviousY(compOffset)) / 2', 'this.getPreviousY(compOffset)) >> 1']],
}

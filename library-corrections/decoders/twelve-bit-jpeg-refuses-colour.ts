import type { Correction } from '../correction.ts'

/** The decoder of JPEG with 12 bits can read colour, but refuses to: the cell says that the image cannot be shown. */
export const twelveBitJpegRefusesColour: Correction = {
  '@cornerstonejs/dicom-image-loader/dist/esm/codecs/jpeg.js': [['this.components.length !== 1', 'false']],
}

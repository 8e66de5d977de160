import type { Correction } from '../correction.ts'

/**
 * A progressive JPEG with 12 bits comes in passes, each of which makes the values of the one before more exact. The decoder
 * adds to values below zero where it has to subtract. Such an image looks grainy, with pixels up to 141 off.
 */
export const twelveBitJpegStrays: Correction = {
  '@cornerstonejs/dicom-image-loader/dist/esm/codecs/jpeg.js': [
    ['+= readBit() << successive', '+= Math.sign(component.blockData[offset + z]) * (readBit() << successive)'],
  ],
}

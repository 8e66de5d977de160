import type { Correction } from '../correction.ts'

/**
 * For JPEG with 12 bits the decoder scales the middle and the ends of 8 bits up, and what it adds for rounding along with
 * them. Every pixel comes out 15 too high, as a measured mean shows, and the brightest ones come out alike.
 */
export const twelveBitJpegIsTooBright: Correction = {
  '@cornerstonejs/dicom-image-loader/dist/esm/codecs/jpeg.js': [
    ['2056 / component.bitConversion', '(2040 / component.bitConversion + 16)'],
    ['2024 / component.bitConversion', '(2040 / component.bitConversion - 16)'],
  ],
}

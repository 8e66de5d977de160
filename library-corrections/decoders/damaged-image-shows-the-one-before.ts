import type { Correction } from '../correction.ts'

const DECODERS = '@cornerstonejs/dicom-image-loader/dist/esm/shared/decoders'

/** What was made before has to be given back, or it fills the memory. */
const makeAnew = (name: string) => `local.decoder.delete(); const decoder = local.decoder = new local.codec.${name}()`

/**
 * One decoder serves all images of JPEG 2000 and JPEG XL. Where it fails, it says nothing and hands out what it decoded
 * last: a damaged slice shows the picture of another slice, or of another patient. The decoder of high-throughput JPEG 2000
 * is made anew for each image, but never given back: a long series fills the memory until images can no longer be decoded.
 */
export const damagedImageShowsTheOneBefore: Correction = {
  [`${DECODERS}/decodeJPEG2000.js`]: [['const decoder = local.decoder', makeAnew('J2KDecoder')]],
  [`${DECODERS}/decodeJPEGXL.js`]: [['const decoder = local.decoder', makeAnew('JpegXLDecoder')]],
  [`${DECODERS}/decodeHTJ2K.js`]: [['const decoder = new local.codec.HTJ2KDecoder()', makeAnew('HTJ2KDecoder')]],
}

import type { Correction } from '../correction.ts'

/**
 * Some programs pad texts with a zero byte instead of a blank. The reader takes away only blanks, so that "MONOCHROME2" is
 * another word, and the image counts as one that cannot be shown.
 */
export const zeroBytesStayInTexts: Correction = {
  'dcmjs/build/dcmjs.es.js': [
    ['result += String.fromCharCode(this.view.getUint8(i))', 'result += String.fromCharCode(this.view.getUint8(i) || 32)'],
    ['var result = this.decoder.decode(view)', 'var result = this.decoder.decode(view).replace(/\\0/g, " ")'],
  ],
}

import type { Correction } from '../correction.ts'

/**
 * The reader refuses a whole file for a character set that it does not know, such as one written "UTF-8": the image counts
 * as damaged. Nobody reads texts from this reader.
 */
export const unknownCharacterSetRefusesTheImage: Correction = {
  'dcmjs/build/dcmjs.es.js': [['throw Error("Unsupported character set: ".concat(coding))', 'void 0']],
}

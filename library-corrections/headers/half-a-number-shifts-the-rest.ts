import type { Correction } from '../correction.ts'

/**
 * Where a value is shorter than a number of its kind, the reader takes the missing bytes from the element behind it and
 * reads all that follows in the wrong places: the image counts as damaged. It has to go on where the value ends.
 */
export const halfANumberShiftsTheRest: Correction = {
  'dcmjs/build/dcmjs.es.js': [
    [
      'return this.readSingle(tagInfo, listener, options)',
      'var end = this.stream.offset + length; return this.readSingle(tagInfo, listener, options).then(() => void (this.stream.offset = end))',
    ],
  ],
}

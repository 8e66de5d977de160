import type { Correction } from '../correction.ts'

/** Some devices write the decimal comma of their country. The reader drops it, and pixels of 0,5 mm measure 5 mm. */
export const decimalCommaIsDropped: Correction = {
  'dcmjs/build/dcmjs.es.js': [['String(numberStr).trim().replace(/[^0-9.', 'String(numberStr).trim().replace(",", ".").replace(/[^0-9.']],
}

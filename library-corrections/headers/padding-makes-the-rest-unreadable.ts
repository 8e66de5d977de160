import type { Correction } from '../correction.ts'

/**
 * To step over padding, the reader asks the wrong object how long it is, gets no number, and is nowhere from then on: an
 * image with padding in one of its sequences counts as damaged.
 */
export const paddingMakesTheRestUnreadable: Correction = {
  'dcmjs/build/dcmjs.es.js': [['stream.increment(tagObj.length)', 'stream.increment(length)']],
}

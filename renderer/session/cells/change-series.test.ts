import { expect, it } from 'vitest'
import { slotsAfterChoice } from './change-series.ts'

/** The first letter of a series names its patient. */
it.each([
  ['another series of the patient leaves all where it was, also whom the user has put beside him', ['a1', 'b1', 'a2', null], [0], 0, 'a3', ['a3', 'b1', 'a2', null]],
  ['another patient in a single cell takes the hidden ones with him', ['a1', 'a2', 'a3', 'c1'], [0], 0, 'b1', ['b1', null, null, null]],
  ['he begins in the first one, whichever was the single one', ['a1', 'a2', 'a3', 'a4'], [3], 3, 'b1', ['b1', null, null, null]],
  ['he finds his own images again', ['a1', 'b1', 'a2', 'b2'], [0], 0, 'b3', ['b3', 'b1', null, 'b2']],
  ['a patient who stays on screen keeps his hidden images', ['a1', 'a2', 'a3', 'a4'], [0, 1], 1, 'b1', ['a1', 'b1', 'a3', 'a4']],
  ['one who was only beside him does not', ['a1', 'b1', 'b2', 'a2'], [0, 1], 1, 'c1', ['a1', 'c1', null, 'a2']],
  ['a hidden cell that has the series gets the one that made way', ['a1', 'a2', 'a3', 'a4'], [0, 1], 0, 'a3', ['a3', 'a2', 'a1', 'a4']],
  ['only one of two such cells', ['a1', 'a2', 'a3', 'a3'], [0, 1], 0, 'a3', ['a3', 'a2', 'a1', 'a3']],
  ['a series in sight may be shown twice', ['a1', 'a2', 'a3', 'a4'], [0, 1], 0, 'a2', ['a2', 'a2', 'a3', 'a4']],
  ['phases follow each other in their cell', ['a:phase:1', 'a:phase:2', 'a:phase:3', null], [0, 1], 1, 'a:phase:3', ['a:phase:1', 'a:phase:3', 'a:phase:3', null]],
  ['what is put into an empty cell stays there', [null, null, null, null], [0, 1, 2, 3], 2, 'b1', [null, null, 'b1', null]],
] as const)('%s', (_, series, shown, slot, chosen, expected) => {
  const after = slotsAfterChoice({ slot, series }, chosen, shown, (uid) => uid?.[0])
  expect(after).toEqual({ slot: expected.indexOf(chosen as never), series: expected })
})

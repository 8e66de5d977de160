/*
 * Checks orientation letters by the edges of the picture they lead to, and that unusable letters
 * are refused.
 */
import { expect, test } from 'vitest'
import { sidesOfPicture } from './body-planes.ts'
import { namedDirection } from './named-direction.ts'
import { scaled } from './vectors.ts'

/** The first letters say where the rows lead, the second ones where the columns lead. */
test.each([
  ['L\\F', 'R L S I'],
  ['P\\L', 'A P R L'],
  ['A\\FR', 'P A SL IR'],
  ['pl\\f ', 'AR PL S I'],
  ['LH\\FLA', 'RI LS SRP ILA'],
])('a radiograph with the orientation %s has the patient’s sides at its edges', (orientation, sides) => {
  const [row, column] = orientation.split('\\').map(namedDirection)
  // The reversed column leads to the top edge: for L\F it turns the feet below into the head
  // above.
  const { left, right, top, bottom } = sidesOfPicture(row!, scaled(column!, -1))
  expect([left, right, top, bottom].join(' ')).toBe(sides)
})

// "LR" has two known letters, but they add up to 1 − 0.8 = 0.2 towards L, which reads back as "L"
// alone.
test.each(['', 'X', 'LR', 'AA', 'RT'])('the letters %j name no direction', (letters) => expect(namedDirection(letters)).toBeUndefined())

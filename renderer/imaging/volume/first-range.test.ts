import { expect, it } from 'vitest'
import { firstRange } from './first-range.ts'

const [own, ofFirst, ofMiddle] = [100, 22, 900].map((upper) => ({ lower: 0, upper }))

it.each([
  ['the user’s window', { range: own, isChosen: true }, false, own],
  ['the window of the middle slice, and not that of the slice on screen', { range: ofFirst, isChosen: false }, false, ofMiddle],
  ['the window of any slice of a CT', { range: ofFirst, isChosen: false }, true, ofFirst],
  ['the window of the middle slice where none is on screen', undefined, true, ofMiddle],
])('begins with %s', (_, shown, isCt, expected) => {
  expect(firstRange({ imageId: '', range: ofMiddle, isCt }, shown)).toBe(expected)
})

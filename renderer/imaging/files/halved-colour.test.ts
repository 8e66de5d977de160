import { expect, test } from 'vitest'
import { rgbFromHalvedColour } from './halved-colour.ts'

test('two pixels share their colour, not their brightness', () => {
  const greyThenRed = new Uint8Array([0, 200, 128, 128, 76, 76, 85, 255]).buffer
  expect([...new Uint8Array(rgbFromHalvedColour(greyThenRed))]).toEqual([0, 0, 0, 200, 200, 200, 254, 0, 0, 254, 0, 0])
})

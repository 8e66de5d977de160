import { expect, test } from 'vitest'
import { clearUnusedBits, usedBits } from './unused-bits.ts'

test.each([
  ['graphics above 12 bits', {}, 0x0fff],
  ['all bits used', { BitsStored: 16, HighBit: 15 }, undefined],
  // The sign of a value reaches into these bits.
  ['a signed value', { PixelRepresentation: 1 }, undefined],
  ['a compressed image', { TransferSyntaxUID: '1.2.840.10008.1.2.5' }, undefined],
])('%s', (_, more, used) => {
  const header = { TransferSyntaxUID: '1.2.840.10008.1.2.1', BitsAllocated: 16, BitsStored: 12, HighBit: 11, PixelRepresentation: 0 }
  expect(usedBits({ ...header, ...more })).toBe(used)
})

test('a pixel keeps its value only', () => {
  const frame = new Uint16Array([0x8000, 0x8123, 0x0fff]).buffer
  clearUnusedBits(frame, 0x0fff)
  expect([...new Uint16Array(frame)]).toEqual([0, 0x123, 0xfff])
})

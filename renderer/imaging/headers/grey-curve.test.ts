import { expect, test } from 'vitest'
import { greyCurveOf, shadeAt } from './grey-curve.ts'

const table = { VOILUTSequence: [{ LUTDescriptor: [5, 0, 8], LUTData: [0, 100, 0, 100, 255] }] }
const window = { WindowCenter: 3, WindowWidth: 4 }

/** The expected greys are those that DCMTK shows for a ramp of whole numbers under the same window or table. */
test.each([
  ['a table', table, [0, 0.25, 0.5, 0.75, 1], [0, 100, 0, 100, 255]],
  ['a table of 16 bits', { VOILUTSequence: { LUTDescriptor: [2, 0, 16], LUTData: [30000, 65535] } }, [-1, 2], [117, 255]],
  ['a sigmoid', { ...window, VOILUTFunction: 'SIGMOID' }, [0, 0.25, 0.5, 1], [30, 69, 128, 225]],
  ['a window beside a table', { ...table, ...window }, [-1, 0.25, 2], [0, 64, 255]],
  ['half a table', { VOILUTSequence: [{ LUTDescriptor: [5, 0, 16], LUTData: [0, 100] }] }, [0.5], [128]],
])('%s', (_, header, shares, greys) => {
  expect(shares.map((share) => Math.round(shadeAt(share, greyCurveOf(header)) * 255))).toEqual(greys)
})

import { expect, test } from 'vitest'
import type { Body } from '../../../workers/lesions/body/body.ts'
import { cutThrough, type CutPlane } from './cut-through.ts'

/**
 * The body begins at column 10, row 20 and slice 4. It has two slices of 3 x 3 pixels, of which the second has only a
 * corner.
 */
const body: Body = { from: [10, 20, 4], step: [1, 1, 1], size: [3, 3, 2], inside: Uint8Array.from([...Array(9).fill(1), 1, ...Array(8).fill(0)]) }

test.each<[string, CutPlane, string[]]>([
  ['along a slice', { start: [9, 19, 4.5], right: [1, 0, 0], down: [0, 1, 0] }, ['.....', '.222.', '.212.', '.222.', '.....']],
  ['across the slices, twice as large', { start: [9.5, 20.5, 3.5], right: [0.5, 0, 0], down: [0, 0, 0.5] }, ['.....', '.2222', '.2122', '.22..', '.22..']],
  ['beside it', { start: [9, 23.5, 4.5], right: [1, 0, 0], down: [0, 0, 1] }, ['.....', '.....', '.....', '.....', '.....']],
])('a plane %s', (_, plane, expected) => {
  const cells = cutThrough(body, plane, { left: 0, top: 0, width: 5, height: 5 })
  expect(Array.from({ length: 5 }, (_row, row) => cells.subarray(row * 5, row * 5 + 5).join('').replaceAll('0', '.'))).toEqual(expected)
})

/*
 * Draws small masks as text, turns them into regions and checks the stored runs and box, the way
 * back to cells, and the area.
 */
import { expect, test } from 'vitest'
import { areaOf, cellsOf, regionOf, type Cells } from './region.ts'

const cells = (rows: readonly string[], at: Partial<Cells> = {}): Cells => ({
  x: 0, y: 0, width: rows[0]!.length, height: rows.length, resolution: 1,
  inside: Uint8Array.from(rows.join(''), (cell) => (cell === '#' ? 1 : 0)),
  ...at,
})

// Runs go on over the end of a row: `..#` and `##.` read as two cells outside, three inside, one
// outside.
test.each([
  [['..#', '##.'], { x: 0, y: 0, width: 3, height: 2, runs: [2, 3, 1] }],
  [['##.', '..#'], { x: 0, y: 0, width: 3, height: 2, runs: [2, 3, 1], startsWithOne: true }],
  [['....', '.##.', '....'], { x: 1, y: 1, width: 2, height: 1, runs: [2], startsWithOne: true }],
])('%j is kept as runs over the box around it', (rows, stored) => {
  expect(regionOf(cells(rows))).toEqual({ resolution: 1, ...stored })
})

test('a region comes back cell by cell, wherever it lies', () => {
  const drawn = cells(['#.#', '.#.'], { x: 40, y: 7, resolution: 8 })
  const region = regionOf(drawn)!
  expect(cellsOf(region)).toEqual(drawn)
  // Three cells, each an eighth of a pixel wide and high, cover 3 / 64 of a pixel.
  expect(areaOf(region)).toBe(3 / 64)
})

test('nothing drawn is no region', () => {
  expect(regionOf(cells(['..', '..']))).toBeUndefined()
})

import { expect, test } from 'vitest'
import { suggestRange } from './suggested-range.ts'

const SIDE = 60

/** Square rings around the middle. The pixels of each ring take its values alternately; the last ring reaches to the edge. */
const rings = (...each: readonly (readonly [reach: number, ...values: readonly number[]])[]) => ({
  columns: SIDE,
  rows: SIDE,
  values: Array.from({ length: SIDE * SIDE }, (_, at) => {
    const [x, y] = [at % SIDE, Math.floor(at / SIDE)]
    const [, ...values] = each.find(([reach]) => Math.max(Math.abs(x - 30), Math.abs(y - 30)) <= reach)!
    return values[(x + y) % values.length]!
  }),
})

test.each([
  ['even tissue: a twentieth to each side', rings([5, 100], [SIDE, 0, 200]), { low: 95, high: 105 }],
  ['never beyond the values of the image', rings([5, 100], [SIDE, 0]), { low: 95, high: 100 }],
  ['uneven tissue: three deviations', rings([5, 90, 110], [SIDE, 0, 200]), { low: 69.8, high: 129.92 }],
  // The pixels around the click are alike, but the rest of the lesion is not.
  ['the rest of the lesion widens it', rings([4, 100], [9, 96, 104], [SIDE, 0, 200]), { low: 89.43, high: 110.57 }],
  ['but not where that reaches into everything around', rings([4, 100], [9, 96, 104], [SIDE, 94]), { low: 95, high: 104 }],
])('%s', (_, plane, { low, high }) => {
  const range = suggestRange(plane, 30, 30)
  expect(range.low).toBeCloseTo(low, 1)
  expect(range.high).toBeCloseTo(high, 1)
})

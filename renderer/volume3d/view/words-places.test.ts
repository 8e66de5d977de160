/*
 * Checks where words of 80 by 20 pixels land in a view of 400 by 300, by their upper left corners.
 */
import { expect, it } from 'vitest'
import type { Point } from '#shared/geometry/view-place.ts'
import { placesOfWords } from './words-places.ts'

const VIEW = { width: 400, height: 300 }
const arrow = (tail: Point, tip: Point) => ({ tail, tip, width: 80, height: 20 })
const at = (...arrows: readonly Parameters<typeof placesOfWords>[0][number][]) => placesOfWords(arrows, VIEW, []).map(({ x, y }) => [x, y])

it('writes beside the tail, away from what the arrow points to', () => {
  expect(at(arrow([200, 100], [100, 150]))).toEqual([[212, 90]])
  expect(at(arrow([200, 100], [300, 150]))).toEqual([[108, 90]])
})

// Beside the tail at 380, the left place (288, 90) would cover the shaft. Its kept-free strip
// begins at y = 90, so the words move up by their height of 20, to y = 70.
it('covers neither its own arrow where the edge is near, nor the one beside it', () => {
  expect(at(arrow([380, 100], [200, 100]))).toEqual([[288, 70]])
  expect(at(arrow([200, 100], [200, 200]), arrow([230, 100], [230, 200]))).toEqual([[108, 90], [242, 90]])
})

it('leaves words where the user has put them', () => {
  expect(at({ ...arrow([200, 100], [100, 100]), movedTo: [150, 100] })).toEqual([[110, 90]])
})

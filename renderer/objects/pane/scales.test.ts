/*
 * Checks how sharply canvases are drawn and how far a document zooms per step.
 */
import { expect, test } from 'vitest'
import { stepDocumentZoom } from '../document/document-zoom.ts'
import { cappedOutputScale } from './output-scale.ts'

// 4000 by 1000 at ratio 2 makes exactly 16,000,000 pixels and keeps its ratio; 4000 by 3000
// exceeds that and drops to √(16/12) ≈ 1.155.
test.each([
  [2000, 1000, 2, 2],
  [4000, 1000, 2, 2],
  [4000, 3000, 2, 1.155],
  [2448, 3168, 2, 1.436],
  [7680, 5281.1, 1, 0.628],
  [100, 100, Number.NaN, 1],
  [0, 0, 3, 3],
])('a canvas of %d by %d at ratio %d is drawn at scale %d', (width, height, ratio, scale) => {
  expect(cappedOutputScale(width, height, ratio)).toBeCloseTo(scale, 3)
})

test('a document is zoomed by a quarter, within its limits', () => {
  expect([stepDocumentZoom(1.307, 1), stepDocumentZoom(1.307, -1), stepDocumentZoom(0.2, 1), stepDocumentZoom(3.9, 1)]).toEqual([
    expect.closeTo(1.634, 3), expect.closeTo(1.046, 3), 0.25, 4,
  ])
})

import { describe, expect, it } from 'vitest'
import { draggedWindow, windowStep } from './window-drag.ts'

const windowOf = (from: number, to: number) => ({ lower: from, upper: to })
const widthOf = ({ lower, upper }: ReturnType<typeof windowOf>) => upper - lower
const NONE = { lower: Infinity, upper: -Infinity }

/** The values of a whole series, a window in which it may be on screen, and the step for each px. */
const SERIES = [
  ['CT', windowOf(-1024, 3071), windowOf(-160, 240), true, 4],
  ['CT of soft tissue alone', windowOf(-1024, 804), windowOf(0, 80), true, 2],
  ['CT with metal, a tenth of all values above bone', windowOf(-1024, 31743), windowOf(-160, 240), true, 4],
  ['CT of which only empty slices are there', windowOf(-1000, -1000), windowOf(-160, 240), true, 4],
  ['MR', windowOf(0, 4000), windowOf(0, 1600), false, 4],
  ['MR with a slope of 12.5', windowOf(0, 51_187.5), windowOf(0, 24_000), false, 50],
  ['PET in SUV', windowOf(0, 40.96), windowOf(0, 7), false, 0.04],
  ['PET in Bq/ml', windowOf(0, 61_440), windowOf(0, 30_000), false, 60],
  ['map in mm²/s', windowOf(0, 0.004096), windowOf(0, 0.0024), false, 0.000004],
  ['ultrasound', windowOf(0, 255), windowOf(0, 255), false, 255 / 1024],
  ['radiograph', windowOf(0, 16_383), windowOf(4000, 12_000), false, 16],
  ['MR in which 3 % of the voxels are very bright', windowOf(0, 30_000), windowOf(0, 400), false, 29],
  ['map of which only empty slices are there', windowOf(0, 0), windowOf(0, 0.0024), false, 0.0024 / 1024],
  ['map of which no slice is there', NONE, windowOf(0, 0.0024), false, 0.0024 / 1024],
] as const

describe.each(SERIES)('the window of a %s', (_, values, shown, isHu, step) => {
  it('moves by a step that suits its values', () => expect(windowStep(values, shown, isHu)).toBeCloseTo(step, 9))

  it('changes visibly in one drag across a cell, but not beyond all use in a short one', () => {
    for (const way of [500, -500]) {
      const changed = widthOf(draggedWindow(shown, [way, 0], step)) / widthOf(shown)
      expect(Math.abs(Math.log(changed))).toBeGreaterThan(Math.log(1.2))
    }
    expect(widthOf(draggedWindow(shown, [10, 0], step)) / widthOf(shown)).toBeLessThan(1.7)
    expect(widthOf(draggedWindow(shown, [-10, 0], step)) / widthOf(shown)).toBeGreaterThan(0.5)
  })

  it('comes back when a second drag leads back', () => {
    for (const way of [[60, 0], [-60, 0], [0, 60], [40, -40], [-30, 30]] as const) {
      const back = draggedWindow(draggedWindow(shown, way, step), [-way[0], -way[1]], step)
      const off = Math.max(Math.abs(back.lower - shown.lower), Math.abs(back.upper - shown.upper)) / widthOf(shown)
      expect(off).toBeLessThan(1e-6)
    }
  })
})

it('widens and moves by whole steps, and never closes', () => {
  expect(draggedWindow(windowOf(-160, 240), [100, 0], 4)).toEqual(windowOf(-360, 440))
  expect(draggedWindow(windowOf(-160, 240), [0, 10], 4)).toEqual(windowOf(-120, 280))
  expect(widthOf(draggedWindow(windowOf(0, 80), [-1000, 0], 4))).toBeCloseTo(1)
  // One that was typed is left as narrow as it is.
  expect(widthOf(draggedWindow(windowOf(0, 0.5), [0, 10], 4))).toBeCloseTo(0.5)
})

/*
 * Checks at which places, counted from 0, the current and the marked ticks fall.
 */
import { expect, test } from 'vitest'
import { buildAbc2SliceTicks, type Tick } from './slice-ticks.ts'

const places = (ticks: readonly Tick[], kind: Tick) => ticks.flatMap((tick, place) => (tick === kind ? [place] : []))

// With 10 slices, tick 3 is the first to reach slice 1, as floor(4 * 10 / 36) = 1. Ticks 0 to 2
// cover no slice.
test.each([
  ['no slices', { total: 0, current: 0, first: undefined, last: undefined }, [], []],
  ['fewer slices than ticks', { total: 10, current: 1, first: undefined, last: undefined }, [3], []],
  ['marks in either order', { total: 100, current: 50, first: 60, last: 40 }, [17], [14, 15, 16, 18, 19, 20, 21]],
  ['one mark', { total: 36, current: 1, first: 5, last: undefined }, [0], [4]],
])('%s', (_, input, current, range) => {
  const ticks = buildAbc2SliceTicks(input)
  expect([ticks.length, places(ticks, 'current'), places(ticks, 'range')]).toEqual([36, current, range])
})

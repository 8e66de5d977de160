import { expect, it } from 'vitest'
import { image } from '../../../tests/host-stub.ts'
import { afterCellProgress, afterHostRows, countUnreadableFiles, type SeriesLoadState } from './series-load-progress.ts'

const nothing: SeriesLoadState = { bySeries: new Map(), byHost: new Map() }
const host = (state: SeriesLoadState, loaded: number, total = 10) => afterHostRows(state, [{ seriesUID: 'a', loaded, total }])
const cell = (state: SeriesLoadState, loaded: number, total = 10) => afterCellProgress(state, 'a', { loaded, total })
const stopped = (state: SeriesLoadState) => afterCellProgress(state, 'a', null)

it.each([
  ['the host falls behind a cell', host(cell(nothing, 4), 3), '4/10'],
  ['a cell starts on what the host has read', cell(host(nothing, 10), 5), '10/10'],
  ['a scan adds to a series that was complete', cell(cell(nothing, 3, 3), 3, 10), '3/10'],
  ['the host counts fewer files than a cell', host(cell(nothing, 9, 9), 2, 5), '5/5'],
  ['a cell stops while the host reads on', stopped(cell(host(nothing, 2), 1)), '2/10'],
  ['a cell stops half-way and nobody reads on', stopped(cell(nothing, 5)), undefined],
  ['a cell stops when all is loaded', stopped(cell(nothing, 10)), '10/10'],
])('%s', (_, { bySeries }, shown) => {
  const progress = bySeries.get('a')
  expect(progress && `${progress.loaded}/${progress.total}`).toBe(shown)
})

it('believes the cell, which has tried each image, on how many cannot be shown', () => {
  const failed = (state: SeriesLoadState) => state.bySeries.get('a')?.failed
  const tried = (state: SeriesLoadState, failed: number) => afterCellProgress(state, 'a', { loaded: 10, total: 10, failed })
  const some = stopped(tried(host(nothing, 10), 3))
  expect([failed(some), failed(host(some, 10)), failed(cell(some, 2)), failed(tried(some, 0))]).toEqual([3, 3, 3, 0])

  const series = { seriesInstanceUID: 'a', instances: [image('a'), image('a', 2, { isDamaged: true })] }
  expect([host(nothing, 10), some].map((state) => countUnreadableFiles(state, series))).toEqual([1, 3])
})

it('leaves the list alone when nothing is new', () => {
  const state = host(nothing, 4)
  expect(host(state, 4).bySeries).toBe(state.bySeries)
  expect(cell(state, 3)).toBe(state)
  expect(afterHostRows(state, [{ seriesUID: 'b', loaded: 0, total: 1 }]).bySeries.get('a')).toBe(state.bySeries.get('a'))
})

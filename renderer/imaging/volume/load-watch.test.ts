import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { isMachineFull, isPageTooLarge, shareThatFits, shareToShow } from './load-watch.ts'

const GiB = 2 ** 30
const MiB = 2 ** 20

it.each([
  ['most of a small machine', { rss: 2.7 * GiB, systemTotal: 4 * GiB }, false],
  ['more than that', { rss: 2.8 * GiB, systemTotal: 4 * GiB }, true],
  ['less than half of a large one', { rss: 7.9 * GiB, systemTotal: 16 * GiB }, false],
  ['half of it', { rss: 8 * GiB, systemTotal: 16 * GiB }, true],
  ['much where nothing is known of the machine', { rss: 3 * GiB, systemTotal: 0 }, true],
])('a page with %s', (_, memory, isTooLarge) => {
  expect(isPageTooLarge({ heapUsed: 0, ...memory })).toBe(isTooLarge)
})

it.each([
  ['hardly anything free, most of it the program’s', { systemFree: 400 * MiB, appRss: 9 * GiB }, true],
  ['hardly anything free, because of others', { systemFree: 400 * MiB, appRss: 2 * GiB }, false],
  ['enough free', { systemFree: 600 * MiB, appRss: 9 * GiB }, false],
  ['nothing known of either', {}, false],
])('a machine with %s', (_, memory, isFull) => {
  expect(isMachineFull({ rss: 0, heapUsed: 0, systemTotal: 16 * GiB, ...memory })).toBe(isFull)
})

it.each([
  ['800 slices', 2, 400 * MiB, true],
  ['2,000 slices', 2, 1000 * MiB, false],
  ['2,000 slices', 4, 1000 * MiB, true],
  ['slices of unknown size', 1, 0, true],
])('%s in a machine of %d GiB', (_, gigabytes, volumeBytes, fits) => {
  expect(shareThatFits(volumeBytes, { rss: 0, heapUsed: 0, systemTotal: gigabytes * GiB }) < 1).toBe(!fits)
})

it.each([
  ['enough free for the graphics', { systemFree: 560 * MiB, appRss: 1.3 * GiB }, true],
  ['less free, since another window has just closed', { systemFree: 300 * MiB, appRss: 1.7 * GiB }, false],
  ['less free because of others', { systemFree: 300 * MiB, appRss: 0.9 * GiB }, true],
  ['nothing known of either', {}, true],
])('a volume of 800 slices in a small machine with %s', (_, memory, fits) => {
  expect(shareToShow(400 * MiB, { rss: 0, heapUsed: 0, systemTotal: 2 * GiB, ...memory }) < 1).toBe(!fits)
})

beforeEach(() => {
  vi.useFakeTimers()
  vi.resetModules()
})
afterEach(() => void vi.useRealTimers())

/** Each monitor gets a fresh module, as in a page of its own, since a page warns only once. */
async function watched(rss: () => number = () => GiB) {
  const { createMprStrainMonitor } = await import('./load-watch.ts')
  const told: string[] = []
  const cancel = new AbortController()
  const watch = () =>
    createMprStrainMonitor({
      signal: cancel.signal,
      getMemoryUsage: async () => ({ rss: rss(), heapUsed: 0, systemTotal: 16 * GiB }),
      volumeBytes: GiB,
      onSlowLoad: () => told.push('slow'),
      onHardFail: (reason) => told.push(reason),
    })
  return { told, cancel, watch, monitor: watch() }
}

const SECOND = 1000
const MINUTE = 60 * SECOND

it('warns once in the life of a page, and gives up where nothing moves for two minutes', async () => {
  const { told, watch } = await watched()
  await vi.advanceTimersByTimeAsync(11 * SECOND)
  expect(told).toEqual([])
  await vi.advanceTimersByTimeAsync(109 * SECOND)
  expect(told).toEqual(['slow', 'timeout'])
  watch()
  await vi.advanceTimersByTimeAsync(MINUTE)
  expect(told).toEqual(['slow', 'timeout'])
})

it('waits for a load that moves on, but not for ever', async () => {
  const { told, monitor } = await watched()
  for (let minute = 0; minute < 19; minute++) {
    await vi.advanceTimersByTimeAsync(MINUTE)
    monitor.notifyProgress()
  }
  expect(told).toEqual(['slow'])
  await vi.advanceTimersByTimeAsync(MINUTE)
  expect(told).toEqual(['slow', 'timeout'])
})

it('tells of memory: growth first, then the end', async () => {
  let rss = GiB
  const { told } = await watched(() => rss)
  await vi.advanceTimersByTimeAsync(SECOND)
  rss += 400 * MiB
  await vi.advanceTimersByTimeAsync(2 * SECOND)
  expect(told).toEqual(['slow'])
  rss = 8 * GiB
  await vi.advanceTimersByTimeAsync(2 * SECOND)
  expect(told).toEqual(['slow', 'memory'])
})

it('says nothing more once the load is done or given up', async () => {
  const done = await watched()
  done.monitor.dispose()
  const cancelled = await watched()
  cancelled.cancel.abort()
  await vi.advanceTimersByTimeAsync(30 * MINUTE)
  expect([done.told, cancelled.told]).toEqual([[], []])
  expect(vi.getTimerCount()).toBe(0)
})

import { MAX_RECORDS_PER_PARTIAL } from '#shared/settings/limits.ts'
import type { ScanPartial } from '#shared/studies/scan-records.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FEED_INTERVAL_MS, openScanFeed } from './scan-feed.ts'

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setImmediate', 'performance'] }))
afterEach(() => void vi.useRealTimers())

const image = (name: string | number) => ({ filePath: `/scan/${name}`, seriesInstanceUID: '1', hasPixelData: true })

test('the first image is told at once, later ones together', () => {
  const partials: ScanPartial[] = []
  const feed = openScanFeed('/scan', { signal: new AbortController().signal, onPartial: (partial) => partials.push(partial) })
  feed.put({ ...image('report'), hasPixelData: false, kind: 'report' })
  vi.advanceTimersByTime(1)
  feed.put(image(1))
  vi.advanceTimersByTime(1)
  expect(partials.map(({ isDelta, instances }) => [isDelta, instances.length])).toEqual([[false, 1], [true, 1]])
  for (let index = 0; index < 100; index++) {
    feed.put(image(index))
    vi.advanceTimersByTime(FEED_INTERVAL_MS / 50)
  }
  vi.advanceTimersByTime(FEED_INTERVAL_MS)
  expect(partials.length).toBeLessThanOrEqual(5)
  expect(new Set(partials.flatMap(({ instances }) => instances.map(({ filePath }) => filePath))).size).toBe(101)
})

test('a long list leaves in portions, the last of which ends the scan', async () => {
  const partials: ScanPartial[] = []
  const feed = openScanFeed('/scan', { signal: new AbortController().signal, onPartial: (partial) => partials.push(partial) })
  for (let index = 0; index < MAX_RECORDS_PER_PARTIAL * 2 + 1; index++) feed.put(image(index))
  const flushed = feed.flush('complete')
  await vi.runAllTimersAsync()
  await flushed
  expect(partials.map(({ phase, instances }) => [phase, instances.length])).toEqual([
    ['metadata', MAX_RECORDS_PER_PARTIAL],
    ['metadata', MAX_RECORDS_PER_PARTIAL],
    ['complete', 1],
  ])
})

test('what the DICOMDIR does not name is listed only if its disc is still there after the file was read', async () => {
  let disc = 'first'
  const feed = openScanFeed('/scan', { signal: new AbortController().signal }, [{ folder: '/scan', isSame: async () => disc === 'first' }])
  for (const name of ['a', 'b']) feed.putHeader(image(name))
  await feed.settled()
  feed.putHeader(image('c'))
  disc = 'second'
  await feed.settled()
  expect([...feed.records()].map(({ filePath }) => filePath)).toEqual(['/scan/a', '/scan/b'])
})

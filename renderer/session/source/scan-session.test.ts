import { expect, test } from 'vitest'
import type { IndexSeries } from '#shared/study-index.ts'
import { initialScanState, isSeriesGrowing } from './scan-session.ts'

const series = (seriesInstanceUID: string, phaseOf?: string) => ({ seriesInstanceUID, instances: [], ...(phaseOf && { phaseOf }) }) as unknown as IndexSeries

test('a series grows until its own headers are read, or all are', () => {
  const scanning = { ...initialScanState, scanStatus: 'scanning', enrichedSeriesUIDs: new Set(['read']) } as const
  const growing = (session: Parameters<typeof isSeriesGrowing>[0]) =>
    [series('read'), series('other'), series('read/2', 'read')].map((each) => isSeriesGrowing(session, each))
  expect(growing(scanning)).toEqual([false, true, false])
  expect(growing({ ...scanning, scanStatus: 'done', scanEnriching: true })).toEqual([false, true, false])
  expect(growing({ ...scanning, scanStatus: 'done' })).toEqual([false, false, false])
})

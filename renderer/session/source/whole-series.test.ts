import { afterEach, expect, test } from 'vitest'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { scanSession } from './scan-session.ts'
import { initialScanState } from './scan-state.ts'
import { isWholeSeries, wholeSeries } from './whole-series.ts'

afterEach(() => scanSession.setState(initialScanState, true))

const images = (count: number) => buildDicomIndex(Array.from({ length: count }, (_, at) => ({
  filePath: `${at}`, hasPixelData: true, modality: 'CT', studyInstanceUID: '1', seriesInstanceUID: '1.1', sopInstanceUID: `1.1.${at}`,
})))

test.each([
  ['the scan ends', { scanStatus: 'done' }],
  ['its headers are read, whatever the others are doing', { enrichedSeriesUIDs: new Set(['1.1']) }],
] as const)('a series is whole once %s', async (_, end) => {
  scanSession.setState({ scanStatus: 'scanning', index: images(2) })
  expect(isWholeSeries(scanSession.getState(), '1.1')).toBe(false)
  const whole = wholeSeries('1.1')
  scanSession.setState({ index: images(3) })
  scanSession.setState(end)
  expect((await whole)?.instances).toHaveLength(3)
  expect(isWholeSeries(scanSession.getState(), '1.1')).toBe(true)
})

test('nobody waits for a series that is not open any more', async () => {
  scanSession.setState({ scanStatus: 'scanning', index: images(2) })
  const whole = wholeSeries('1.1')
  scanSession.setState({ index: null })
  expect(await whole).toBeUndefined()
})

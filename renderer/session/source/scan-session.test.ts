import { expect, test, vi } from 'vitest'
import { MAX_RECORDS_PER_PARTIAL } from '#shared/settings/limits.ts'
import { RECORDS_PER_STEP } from '#shared/steps.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { image, installHost, sendPartial, settle } from '../../../tests/host-stub.ts'
import { followScan, scanSession, scanSessionApi } from './scan-session.ts'
import { initialScanState, isSeriesGrowing } from './scan-state.ts'

const series = (seriesInstanceUID: string, phaseOf?: string) => ({ seriesInstanceUID, instances: [], ...(phaseOf && { phaseOf }) }) as unknown as IndexSeries

test('a series grows until its own headers are read, or all are', () => {
  const scanning = { ...initialScanState, scanStatus: 'scanning', enrichedSeriesUIDs: new Set(['read']) } as const
  const growing = (session: Parameters<typeof isSeriesGrowing>[0]) =>
    [series('read'), series('other'), series('read/2', 'read')].map((each) => isSeriesGrowing(session, each))
  expect(growing(scanning)).toEqual([false, true, false])
  expect(growing({ ...scanning, scanStatus: 'done', scanEnriching: true })).toEqual([false, true, false])
  expect(growing({ ...scanning, scanStatus: 'done' })).toEqual([false, false, false])
})

test('of a flood of results several are listed at once, and none is lost however it ends', async () => {
  installHost()
  const stop = followScan()
  const full = (uid: string) => Array.from({ length: MAX_RECORDS_PER_PARTIAL }, (_, n) => image(uid, n))
  const listed = () => scanSession.getState().index?.patients[0]?.studies[0]?.series.length
  const flood = async () => {
    scanSessionApi.begin('folder', '/exam')
    await settle()
    sendPartial(full('1'))
    sendPartial(full('2'), { isDelta: true })
    return listed()
  }
  expect(await flood()).toBe(1)
  sendPartial([image('3')], { isDelta: true })
  expect(listed()).toBe(3)
  expect(await flood()).toBe(1)
  scanSessionApi.stop()
  expect(listed()).toBe(2)
  stop()
})

test('files without anything to show count as skipped as soon as they arrive, and no others do', async () => {
  installHost()
  const stop = followScan()
  scanSessionApi.begin('folder', '/exam')
  await settle()
  const plan = image('plan', 1, { modality: 'RTPLAN', hasPixelData: false })
  const others = (['document', 'report', 'keyObject', 'presentationState'] as const).map((kind) => image(kind, 1, { kind, hasPixelData: false }))
  // The host's counts are ahead of the records.
  sendPartial([image('1'), plan, ...others], { dicomFiles: 900 })
  expect(scanSession.getState().skippedFiles).toBe(1)
  sendPartial([{ ...plan, hasPixelData: true }], { isDelta: true })
  expect(scanSession.getState().skippedFiles).toBe(0)
  stop()
})

test('a long series is listed in stretches, and a scan is not over before all of it is there', async () => {
  installHost()
  vi.mocked(performance.now).mockRestore()
  const COUNT = 30_000
  const stop = followScan()
  const listed = () => scanSession.getState().index?.patients[0]?.studies[0]?.series[0]?.instances.length ?? 0
  const send = async () => {
    scanSessionApi.begin('folder', '/exam')
    await settle()
    sendPartial(Array.from({ length: COUNT }, (_, n) => image('1', n)), { phase: 'complete' })
  }
  const ends: number[] = []
  const unfollow = scanSession.subscribe(({ scanStatus }) => scanStatus === 'done' && ends.push(listed()))
  await send()
  scanSessionApi.complete({ folderPath: '/exam', totalFiles: COUNT, dicomFiles: COUNT, displayableFiles: COUNT, documentFiles: 0, rejectedFiles: 0, warnings: [] })
  await vi.waitFor(() => expect(ends).toEqual([COUNT]), 10_000)
  // After the user has cancelled, all that had arrived is listed.
  await send()
  scanSessionApi.stop()
  expect(ends).toEqual([COUNT, COUNT])
  // The next source has nothing of the one before.
  await send()
  scanSessionApi.begin('folder', '/other')
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(listed()).toBe(0)
  unfollow()
  stop()
})

test('a scan ends for all others when somebody fails at hearing what it has found', async () => {
  installHost()
  const stop = followScan()
  scanSessionApi.begin('folder', '/exam')
  await settle()
  let now = 0
  vi.mocked(performance.now).mockImplementation(() => (now += 1000))
  sendPartial(Array.from({ length: 3 * RECORDS_PER_STEP }, (_, n) => image('1', n)))
  scanSessionApi.complete({ folderPath: '/exam', totalFiles: 1, dicomFiles: 1, displayableFiles: 1, documentFiles: 0, rejectedFiles: 0, warnings: [] })
  expect(scanSession.getState().scanStatus).toBe('scanning')
  const fail = scanSession.subscribe(() => {
    fail()
    throw new Error('Nobody expects this')
  })
  expect(() => scanSessionApi.stop()).toThrow('Nobody expects this')
  expect(scanSession.getState().scanStatus).toBe('done')
  stop()
})

test('what a disc lacks is known also when its last headers arrive while its long list is being made', async () => {
  installHost()
  vi.mocked(performance.now).mockRestore()
  const COUNT = 30_000
  const stop = followScan()
  scanSessionApi.begin('folder', '/exam')
  await settle()
  const counts = { folderPath: '/exam', totalFiles: COUNT, dicomFiles: COUNT, displayableFiles: COUNT, documentFiles: 0 }
  sendPartial(Array.from({ length: COUNT }, (_, n) => image('1', n)), { ...counts, phase: 'bootstrap', totalFiles: 0 })
  scanSessionApi.complete({ ...counts, rejectedFiles: 0, refusedFiles: 0, refusals: [], warnings: ['DICOMDIR'] })
  sendPartial([image('2')], { ...counts, isDelta: true, phase: 'complete', dicomFiles: COUNT + 1, refusedFiles: 3 })
  expect(scanSession.getState().scanStatus).toBe('scanning')
  await vi.waitFor(() => expect(scanSession.getState().scanStatus).toBe('done'), 10_000)
  expect(scanSession.getState()).toMatchObject({ scanEnriching: false, scan: { dicomFiles: COUNT + 1, refusedFiles: 3, warnings: ['DICOMDIR'] } })
  stop()
})

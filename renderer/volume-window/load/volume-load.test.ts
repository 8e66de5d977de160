import { beforeEach, expect, it, vi } from 'vitest'
import type { AdvancedViewerSession } from '#shared/windows/window-records.ts'
import { createVolumeLoad, type VolumeWish } from './volume-load.ts'

const mocked = vi.hoisted(() => ({
  loadMprVolume: vi.fn(),
  reportUsage: vi.fn(),
  isWanted: false,
  choiceChanged: () => {},
  MprGeometryError: class extends Error {},
}))

vi.mock('../../analytics/index.ts', () => ({ reportUsage: mocked.reportUsage }))
vi.mock('../../imaging/index.ts', async () => ({
  ...(await import('../../imaging/volume/load-watch.ts')),
  loadMprVolume: mocked.loadMprVolume, MprGeometryError: mocked.MprGeometryError, NoGraphicsError: TypeError, SegmentationCacheError: RangeError,
  slicesWithin: (slices: number) => slices,
}))
vi.mock('../../viewer/index.ts', () => ({
  isOtherwiseWanted: (_: string, { applied }: { applied: boolean }) => applied !== mocked.isWanted,
  publishTiltLoadOutcome: () => {},
  tiltChoices: { subscribe: (listener: () => void) => ((mocked.choiceChanged = listener), () => {}) },
  wantsGantryTiltCorrection: () => mocked.isWanted,
}))
vi.stubGlobal('vexa', { getMemoryUsage: async () => undefined, onInitAdvancedSession: () => () => {} })
vi.spyOn(console, 'error').mockImplementation(() => {})

const session: AdvancedViewerSession = { kind: 'mpr', seriesInstanceUID: '1', modality: 'CT', instances: [] }
const volume = { volumeId: 'v', tiltCorrection: { applied: false }, release() {} }

/** What has been counted since the last call, in short. */
const counted = () => mocked.reportUsage.mock.calls.splice(0).map(([{ type, result, reason, level }]) => [type, result ?? level, reason].filter(Boolean).join(' '))

async function opened(kind: VolumeWish['kind']): Promise<ReturnType<typeof createVolumeLoad>> {
  const load = createVolumeLoad(session, { kind })
  load.start()
  await vi.waitUntil(() => load.state.getState().progress === undefined)
  return load
}

beforeEach(() => {
  mocked.isWanted = false
  mocked.loadMprVolume.mockReset().mockResolvedValue(volume)
})

it.each<[VolumeWish['kind'], Error | undefined, string[]]>([
  ['mpr', undefined, ['volumeOpened ok']],
  ['volume3d', new Error(), ['volumeStrain fail', 'volumeOpened fail other']],
  ['mpr', new mocked.MprGeometryError(), ['volumeOpened fail geometry']],
  ['curvedMpr', undefined, []],
  ['curvedMpr', new Error(), []],
  ['curvedMpr', new mocked.MprGeometryError(), ['volumeOpened fail geometry']],
])('counts how a window for %s opens that meets %s', async (kind, error, expected) => {
  if (error) mocked.loadMprVolume.mockRejectedValue(error)
  await opened(kind)
  expect(counted()).toEqual(expected)
})

it('counts no later failure, neither of the views nor of another tilt correction', async () => {
  const shown = await opened('mpr')
  shown.fail(new Error())
  expect(shown.state.getState().failure).toBe('load')
  const reloaded = await opened('mpr')
  counted()
  mocked.loadMprVolume.mockRejectedValue(new Error())
  mocked.isWanted = true
  mocked.choiceChanged()
  await vi.waitUntil(() => reloaded.state.getState().failure)
  expect(counted()).toEqual([])
})

it('tries again after a failure when the user switches the tilt correction of this series', async () => {
  mocked.loadMprVolume.mockRejectedValueOnce(new Error())
  const { state } = await opened('mpr')
  counted()
  // The choice for another series has changed.
  mocked.choiceChanged()
  expect(state.getState().failure).toBe('load')
  mocked.isWanted = true
  mocked.choiceChanged()
  expect(state.getState()).toMatchObject({ failure: undefined, progress: {} })
  await vi.waitUntil(() => state.getState().volume)
  expect(counted()).toEqual([])
})

it('has the user asked before a volume with another tilt correction takes the place of the one on screen', async () => {
  const answers: (() => void)[] = []
  const load = createVolumeLoad(session, { kind: 'mpr', askToReplace: (replace) => void answers.push(replace) })
  load.start()
  await vi.waitUntil(() => load.state.getState().volume)
  mocked.isWanted = true
  mocked.choiceChanged()
  // The choice for another series changes while the question is open.
  mocked.choiceChanged()
  expect([answers.length, load.state.getState().progress]).toEqual([1, undefined])
  answers[0]!()
  expect(load.state.getState().progress).toBeDefined()
})

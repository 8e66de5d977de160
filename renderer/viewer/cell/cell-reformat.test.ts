import { installHost, settle } from '../../../tests/host-stub.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { MemoryUsageSnapshot } from '#shared/windows/window-records.ts'
import type { MprVolumeLoadRequest, SeriesVolume } from '../../imaging/index.ts'
import { NOTHING_SHOWN, type CellState } from '../state/cell-state.ts'
import { createCellReformat } from './cell-reformat.ts'

let loads: ((volume: SeriesVolume | Promise<never>) => void)[]
let memory: MemoryUsageSnapshot
/** Whether no other cell shows the volume yet. */
let isNew: boolean
vi.mock('../../imaging/index.ts', async (original) => ({
  ...(await original<object>()),
  cellView: () => ({ isRebuilt: true }),
  loadMprVolume: ({ onProgress }: MprVolumeLoadRequest) =>
    new Promise((resolve) => {
      if (isNew) onProgress!(0, 1)
      loads.push(resolve)
    }),
  showReformat: async () => true,
}))

beforeEach(() => {
  memory = { rss: 0, heapUsed: 0, systemTotal: 4 * 2 ** 30, systemFree: 2 ** 30, appRss: 2 ** 30 }
  installHost({ getMemoryUsage: async () => memory })
  loads = []
  isNew = true
})

function newReformat(frame: object, instances: readonly object[]) {
  const showOwnImages = vi.fn()
  const reformat = createCellReformat({
    viewportId: 'cell', seriesUID: 'series', state: createStore<CellState>(() => NOTHING_SHOWN), look: { openPlane: () => ({}) as never },
    element: createStore(() => ({ parentElement: frame }) as unknown as HTMLDivElement), instances: () => [...instances] as InstanceRecord[],
    showOwnImages, onReplace() {}, untilDrawn: async () => {}, onShown() {},
  })
  return { reformat, showOwnImages }
}

const volumeWith = (release = () => {}) => ({ tiltCorrection: { requested: false, applied: false }, release }) as unknown as SeriesVolume

it('lets the user leave a plane while the rest of its images are still being read', async () => {
  const instances = [{}]
  const { reformat, showOwnImages } = newReformat({ isConnected: true, querySelector: () => null }, instances)
  reformat.show('coronal')
  loads[0]!(volumeWith())
  await settle()
  instances.push({})
  reformat.noteWhole()
  expect([loads.length, reformat.state.getState()]).toMatchObject([2, { plane: 'coronal', loading: false }])
  reformat.show(null)
  expect(showOwnImages).toHaveBeenCalled()
})

it('keeps a plane on screen of which the further images make no volume', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const instances = [{}]
  const { reformat, showOwnImages } = newReformat({ isConnected: true, querySelector: () => null }, instances)
  reformat.show('coronal')
  loads[0]!(volumeWith())
  await settle()
  instances.push({})
  reformat.noteWhole()
  let isCompleted = false
  void reformat.completed().then(() => (isCompleted = true))
  await settle()
  expect(isCompleted).toBe(false)
  loads[1]!(Promise.reject(new Error('uneven')))
  await settle()
  expect(isCompleted).toBe(true)
  reformat.forgetFailure()
  expect(reformat.state.getState()).toMatchObject({ plane: 'coronal', loading: false, failure: 'viewport.reformatFailed' })
  expect(showOwnImages).not.toHaveBeenCalled()
})

it('frees the volume of a plane whose cell has gone while the user was writing there', async () => {
  const frame = { isConnected: true, querySelector: () => 'a form' }
  const { reformat } = newReformat(frame, [])
  const release = vi.fn()
  reformat.show('coronal')
  loads[0]!(volumeWith(release))
  await settle()
  reformat.end()
  frame.isConnected = false
  await vi.waitFor(() => expect(release).toHaveBeenCalled())
})

it.each([
  ['says that memory is short for a new plane', true, 'viewport.reformatCacheExceeded'],
  ['shows a volume that is there already, however short memory is', false, null],
])('%s', async (_, isNewVolume, failure) => {
  vi.spyOn(console, 'error').mockReturnValue()
  isNew = isNewVolume
  const { reformat } = newReformat({ isConnected: true, querySelector: () => null }, [{ rows: 512, columns: 512 }])
  reformat.show('sagittal')
  memory = { ...memory, systemFree: 0, appRss: 3 * 2 ** 30 }
  loads[0]!(volumeWith())
  await settle()
  expect(reformat.state.getState()).toMatchObject({ failure })
})

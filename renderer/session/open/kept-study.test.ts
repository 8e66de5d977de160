import { image, installHost, scans, sendPartial, settle } from '../../../tests/host-stub.ts'
import { expect, it, vi } from 'vitest'
import type { OpenStudy } from '#shared/windows/window-records.ts'
import { idsOf, stackFramesOf } from '../../viewer/index.ts'
import { followAutofill } from '../cells/viewport-autofill.ts'
import { grid, setActiveSlot } from '../cells/grid.ts'
import { advancedWindow } from '../cells/launch-advanced-window.ts'
import { followScan, scanSession } from '../source/scan-session.ts'
import { followOpenStudy, reopenStudy } from './kept-study.ts'
import { goHome } from './change-source.ts'
import { openFolderPath } from './open-sources.ts'

const study: OpenStudy = {
  sources: [{ kind: 'folder', path: '/a' }, { kind: 'folder', path: '/b' }],
  layoutPreset: '2x1',
  slotOrder: [0, 1, 2, 3],
  activeSlot: 1,
  series: ['3', '1', null, null],
  images: [{ sopInstanceUID: '3.2', frame: 1 }, null, null, null],
}

it('opens again all that was open, as it stood, and keeps it only once the page has stood for a while', async () => {
  const keepStudy = vi.fn(async () => {})
  installHost({ keepStudy, takeKeptStudy: async () => ({ hasFailedAgain: false, study, advancedWindow: null }) })
  const stops = [followScan(), followAutofill(), followOpenStudy()]
  expect(await reopenStudy()).toBe(true)
  await settle()
  expect(scans.map(({ path }) => path)).toEqual(['/a,/b'])
  sendPartial([image('1'), image('2', 1), image('2', 2)])
  sendPartial([image('3'), image('3', 2)], { isDelta: true })
  scans[0]!.answer()
  await settle()
  const { layoutPreset, activeSlot, cells } = grid.getState()
  expect({ layoutPreset, activeSlot, series: cells.map((cell) => cell?.seriesUID ?? null) }).toEqual({ layoutPreset: '2x1', activeSlot: 1, series: study.series })
  const [first] = cells
  expect(idsOf(stackFramesOf(first!.listed.getState().series.instances)).indexOf(first!.loader.state.getState().wish!)).toBe(1)
  expect(keepStudy).not.toHaveBeenCalled()
  goHome()
  expect(keepStudy).toHaveBeenLastCalledWith(null)

  void openFolderPath('/c')
  await settle()
  sendPartial([image('3'), image('3', 2)])
  const [cell] = grid.getState().cells
  cell!.loader.stay()
  cell!.state.setState({ imageId: idsOf(stackFramesOf(cell!.listed.getState().series.instances))[1]!, sliceIndex: 2 })
  setActiveSlot(1)
  expect(keepStudy).toHaveBeenLastCalledWith(expect.objectContaining({ images: [{ sopInstanceUID: '3.2', frame: 1 }, null, null, null] }))
  stops.forEach((stop) => stop())
})

it('closes the MPR window that a failed page has left, unless it opens the same study again', async () => {
  const closeAdvancedWindow = vi.fn(async () => ({ ok: true }) as const)
  const session = { kind: 'mpr', seriesInstanceUID: '3', modality: 'CT', instances: [] } as const
  installHost({ closeAdvancedWindow, takeKeptStudy: async () => ({ hasFailedAgain: false, study, advancedWindow: session }) })
  const startAnew = () => {
    scanSession.setState(scanSession.getInitialState(), true)
    advancedWindow.setState({ session: null })
  }
  startAnew()
  await reopenStudy()
  await settle()
  expect([scans.length, closeAdvancedWindow.mock.calls.length]).toEqual([1, 0])
  startAnew()
  void openFolderPath('/somebody-else')
  await settle()
  expect([scans.length, closeAdvancedWindow.mock.calls.length]).toEqual([2, 1])
})

import { image, installHost, sendPartial, settle } from '../../../tests/host-stub.ts'
import { beforeEach, expect, it } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { idsOf, stackFramesOf } from '../../viewer/index.ts'
import { showPhase } from './change-phase.ts'
import { changeSlotSeries, selectSeries } from './change-series.ts'
import { openFolderPath } from '../open/open-sources.ts'
import { followScan } from '../source/scan-session.ts'
import { followAutofill } from './viewport-autofill.ts'
import { applyLayoutPreset, grid, setActiveSlot } from './grid.ts'

const SLICES = 30

/** Has each position twice. Only the headers tell the two times apart. */
function heart(isTimed: boolean): InstanceRecord[] {
  return Array.from({ length: 2 * SLICES }, (_, n) =>
    image('heart', n, {
      instanceNumber: n + 1,
      ...(isTimed && {
        imagePositionPatient: [0, 0, n % SLICES],
        imageOrientationPatient: [1, 0, 0, 0, 1, 0],
        temporalPositionIdentifier: n < SLICES ? 1 : 2,
      }),
    }),
  )
}

const cell = () => grid.getState().cells[0]!
const shown = () => ({ series: cell().seriesUID, slice: cell().state.getState().sliceIndex })

beforeEach(async () => {
  installHost()
  const stops = [followScan(), followAutofill()]
  void openFolderPath('/exam')
  await settle()
  return () => stops.forEach((stop) => stop())
})

it('goes from phase to phase at the same slice, in the cell that was asked', () => {
  sendPartial(heart(true))
  expect(shown()).toEqual({ series: 'heart:phase:1', slice: 0 })
  cell().state.setState({ imageId: idsOf(stackFramesOf(cell().listed.getState().series.instances))[11]! })
  showPhase(cell(), 2)
  expect(shown()).toEqual({ series: 'heart:phase:2', slice: 12 })
  // This phase cannot be shown, so it has no slice. The next one still begins where the last was left.
  cell().state.setState({ sliceIndex: 0 })
  showPhase(cell(), 1)
  expect(shown()).toEqual({ series: 'heart:phase:1', slice: 12 })
  showPhase(cell(), 2)
  showPhase(cell(), 3)
  expect(shown()).toEqual({ series: 'heart:phase:2', slice: 12 })
  selectSeries('heart:phase:1')
  expect(shown()).toEqual({ series: 'heart:phase:1', slice: 12 })
})

it('brings a phase into sight that a single cell hides, so that both are side by side again afterwards', () => {
  sendPartial(heart(true))
  applyLayoutPreset('2x1')
  changeSlotSeries(1, 'heart:phase:2')
  setActiveSlot(0)
  applyLayoutPreset('1x1')
  selectSeries('heart:phase:2')
  const { cells, activeSlot } = grid.getState()
  expect([activeSlot, ...cells.slice(0, 2).map((each) => each?.seriesUID)]).toEqual([1, 'heart:phase:1', 'heart:phase:2'])
})

it('stays on the image on screen when headers split its series into phases', () => {
  sendPartial(heart(false), { phase: 'bootstrap' })
  const shownId = idsOf(stackFramesOf(cell().listed.getState().series.instances))[SLICES + 4]
  cell().loader.stay()
  cell().state.setState({ imageId: shownId, voi: { wl: 40, ww: 80 } })
  sendPartial(heart(true), { isDelta: true })
  expect(shown()).toEqual({ series: 'heart:phase:2', slice: 5 })
  expect(cell().state.getState().voi).toEqual({ wl: 40, ww: 80 })
})

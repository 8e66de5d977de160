import { answerLater, image, installHost } from '../../../tests/host-stub.ts'
import { beforeEach, expect, it, vi } from 'vitest'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import type { Presentation } from '../../imaging/index.ts'
import { discardAndLeave, pendingLeave, provideLesions } from '../../leaving/index.ts'
import { changeLesion, newWizard } from '../../lesions/index.ts'
import { idsOf, stackFramesOf } from '../../viewer/index.ts'
import { findSeries } from '../source/find-series.ts'
import { scanSession } from '../source/scan-session.ts'
import { showPhase } from './change-phase.ts'
import { changeSlotSeries, selectSeries } from './change-series.ts'
import { activeCell, applyLayoutPreset, emptyGrid, fillSlots, grid, setActiveSlot, visibleCells } from './grid.ts'

const presentation: Presentation = { zoom: 3, centre: [10, 5], rotation: 90, mirrored: false, inverted: false, range: { lower: 0, upper: 80 } }
const heart = [1, 2].flatMap((time) => [0, 1, 2].map((z) =>
  image('heart', time * 10 + z, { imagePositionPatient: [0, 0, z], imageOrientationPatient: [1, 0, 0, 0, 1, 0], temporalPositionIdentifier: time })))

function show(seriesUID: string, slice = 0) {
  const row = findSeries(scanSession.getState().index, seriesUID)!.series
  fillSlots([seriesUID], { 0: { imageId: idsOf(stackFramesOf(row.instances))[slice - 1] } })
  return activeCell(grid.getState())!
}

beforeEach(() => {
  installHost()
  emptyGrid()
  scanSession.setState({ index: buildDicomIndex([...heart, image('head'), image('knee')]) })
})

it('keeps zoom, window, plane and tool through the phases of a series, and begins anew with another', () => {
  const first = show('heart:phase:1')
  const kept = { presentation, voi: { wl: 40, ww: 80 }, planeChoice: { plane: 'coronal' } } as const
  first.state.setState({ ...kept, sliceIndex: 3, sliceTotal: 3 })
  first.tools.select('length')
  const second = show('heart:phase:2', 2)
  expect(second.state.getState()).toMatchObject({ ...kept, sliceIndex: 2, sliceTotal: 3 })
  expect(second.tools.activeTool.getState()).toBe('length')
  expect(second.left).toBe(first.left)
  const head = show('head')
  expect(head.state.getState()).toMatchObject({ sliceIndex: 0, sliceTotal: 0, voi: null, planeChoice: null })
  expect(head.tools.activeTool.getState()).toBe('scroll')
  emptyGrid()
  expect(show('head').left).not.toBe(head.left)
})

it('keeps what a lesion is to grow from while another phase is shown', () => {
  const first = show('heart:phase:1')
  const seed = { image: 'heart.10', x: 4, y: 5, value: 80 }
  const box = { x0: 0, y0: 0, x1: 9, y1: 9 }
  first.lesions.setState((list) => changeLesion(list, list.activeId, (lesion) => ({ ...lesion, method: 'auto', wizard: { ...newWizard(true), seed, box, step: 4, busy: 'growing' } })))
  expect(show('heart:phase:2').lesions.getState().lesions).toMatchObject([{ wizard: null }])
  expect(show('heart:phase:1').lesions.getState().lesions).toMatchObject([{ method: 'auto', wizard: { seed, box, step: 4, busy: null } }])
  emptyGrid()
  expect(show('heart:phase:1').lesions.getState().lesions).toMatchObject([{ wizard: null }])
})

it('lets nothing of a series into the next one in its slot: neither its load, nor what is still done in its cell', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const file = answerLater<never>()
  vexa.readFile = () => file.promise
  const head = show('head')
  const { lesions: [lesion] } = head.lesions.getState()
  head.loader.begin({ clientWidth: 1, clientHeight: 1 } as HTMLDivElement, undefined)
  const knee = show('knee')
  const [state, load] = [knee.state.getState(), knee.loader.state.getState()]

  file.answer(Promise.reject(new Error('PATH_NOT_GRANTED')) as never)
  await vi.waitFor(() => expect(head.loader.state.getState().phase).toBe('error'))
  void head.goTo({ imageId: 'elsewhere' })
  head.tools.select('length')
  expect(head.loader.state.getState().wish).toBe('elsewhere')
  expect([knee.state.getState(), knee.loader.state.getState()]).toEqual([state, load])
  expect(knee.tools.activeTool.getState()).toBe('scroll')
  // Undo and saving find a lesion by its id, so a cell that has gone must not keep one that is in use.
  expect(head.lesions.getState().lesions).not.toContainEqual(lesion)
})

it('hides no cell with work in it before the user has answered for that', () => {
  applyLayoutPreset('2x2')
  fillSlots(['heart:phase:1', 'head', 'knee'])
  const stop = provideLesions((cells) => ({
    count: () => (typeof cells === 'object' && cells.some(({ seriesUID }) => seriesUID === 'knee') ? 1 : 0),
    saving: () => undefined, save: async () => {}, discard() {}, notes: null,
  }))
  const isAsked = () => pendingLeave.getState().leave !== null
  applyLayoutPreset('2x1')
  expect([grid.getState().layoutPreset, isAsked()]).toEqual(['2x2', true])
  discardAndLeave()
  expect([grid.getState().layoutPreset, isAsked()]).toEqual(['2x1', false])
  applyLayoutPreset('1x3')
  expect([grid.getState().layoutPreset, isAsked()]).toEqual(['1x3', false])
  stop()
})

it('brings back the hidden cell whose series is chosen for a single one, while phases follow each other in their cell', () => {
  applyLayoutPreset('2x1')
  fillSlots(['heart:phase:1', 'knee', 'heart:phase:2'])
  const cells = visibleCells()
  applyLayoutPreset('1x1')
  selectSeries('knee')
  expect(visibleCells()).toEqual([cells[1]])
  applyLayoutPreset('2x1')
  expect(visibleCells()).toEqual(cells)

  selectSeries('heart:phase:1')
  applyLayoutPreset('1x1')
  showPhase(activeCell(grid.getState())!, 2)
  expect(grid.getState()).toMatchObject({ activeSlot: 1, cells: [cells[0], { seriesUID: 'heart:phase:2' }, { seriesUID: 'heart:phase:2' }, null] })
})

it('shows a hidden series that is chosen for a single cell beside what the user compares it with', () => {
  applyLayoutPreset('2x1')
  fillSlots(['head', 'heart:phase:1', 'knee'])
  setActiveSlot(1)
  applyLayoutPreset('1x1')
  selectSeries('knee')
  applyLayoutPreset('2x1')
  expect(visibleCells().map(({ seriesUID }) => seriesUID)).toEqual(['head', 'knee'])
})

it('lets a series that is chosen for one of several cells change places with the one there, if a hidden cell has it', () => {
  applyLayoutPreset('2x2')
  fillSlots(['head', 'knee', 'heart:phase:1'])
  const [, knee, heart] = visibleCells()
  const left = { presentation, imageId: 'left' }
  heart!.state.setState(left)
  const seed = { image: 'heart.10', x: 4, y: 5, value: 80 }
  heart!.lesions.setState((list) => changeLesion(list, list.activeId, (lesion) => ({ ...lesion, method: 'auto', wizard: { ...newWizard(true), seed } })))
  const { activeId } = heart!.lesions.getState()
  applyLayoutPreset('2x1')
  selectSeries('heart:phase:1')
  expect(visibleCells()).toMatchObject([{ seriesUID: 'heart:phase:1' }, { id: knee!.id }])
  const chosen = activeCell(grid.getState())!
  expect([chosen.state.getState(), chosen.lesions.getState()]).toMatchObject([left, { activeId }])
  applyLayoutPreset('2x2')
  expect(visibleCells().map(({ seriesUID }) => seriesUID)).toEqual(['heart:phase:1', 'knee', 'head'])
  // What has gone along does not wait for the series in its old cell as well.
  changeSlotSeries(2, 'heart:phase:1')
  expect(visibleCells()[2]!.lesions.getState().activeId).not.toBe(activeId)
})

import { expect, it, vi } from 'vitest'
import { measuredCell } from '../../../../tests/measured-cell.ts'
import { showDrawingsOn } from '../../../imaging/index.ts'
import { activateLesion, activeLesion, NOTHING_DRAWN } from '../../../lesions/index.ts'
import { redoDrawing, undoDrawing } from '../../../tools/index.ts'
import { beginNewLesion } from '../../cards/new-lesion.ts'
import { editLesion } from '../../measured/edit-lesion.ts'
import { tell, tellSet, wizardOf } from './flow.ts'
import { grownInto } from './grown-drawing.ts'
import { resetFlow } from './reset-flow.ts'

vi.mock('../../../imaging/index.ts', async (load) => ({ ...(await load<object>()), cellView: () => ({ imageIds: () => ['image'] }) }))
vi.stubGlobal('vexa', { volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }) } })
showDrawingsOn('image')

it('undo and redo go through the steps of two lesions in their order, whichever the panel shows', () => {
  const cell = measuredCell()
  cell.tools.lend(true)
  const first = activeLesion(cell.lesions.getState()).id
  editLesion(cell, first, () => ({ ...NOTHING_DRAWN, marks: { first: '1' } }))
  beginNewLesion(cell, 'auto')
  const flow = { cell, lesionId: activeLesion(cell.lesions.getState()).id }
  tellSet(flow, { type: 'seedPicked', seed: { image: '2', x: 0, y: 0, value: 0 }, range: { low: 0, high: 1 } as never })
  const state = () => [cell.lesions.getState().lesions[0]!.drawing.marks.first, wizardOf(flow).seed?.image]
  const states = [undoDrawing, undoDrawing, redoDrawing, redoDrawing].map((step) => {
    cell.lesions.setState((list) => activateLesion(list, first))
    step()
    return state()
  })
  expect(states).toEqual([['1', undefined], [undefined, undefined], ['1', undefined], ['1', '2']])
})

it('a lesion that undo brings back has the steps by which it has grown, also after a reset', () => {
  const cell = measuredCell()
  cell.tools.lend(true)
  beginNewLesion(cell, 'auto')
  const flow = { cell, lesionId: activeLesion(cell.lesions.getState()).id }
  tell(flow, { type: 'seedPicked', seed: { image: '2', x: 0, y: 0, value: 0 }, range: { low: 10, high: 20, mean: 15, sd: 5 } })
  const grow = (grownSlices: number) => {
    tell(flow, { type: 'boxAccepted' })
    tell(flow, { type: 'growBegun', total: 1 })
    const { seed, range, bounds, box } = wizardOf(flow)
    editLesion(cell, flow.lesionId, (drawing) => grownInto(drawing, new Map(), { seed, range, bounds, box, grownSlices }))
    tell(flow, { type: 'grown', grownSlices, cut: null, leftOut: [] })
  }
  grow(15)
  tell(flow, { type: 'boundMoved', bound: 'high', to: 30 })
  grow(16)
  resetFlow(flow)
  const steps = () => [wizardOf(flow).step, wizardOf(flow).range?.high, wizardOf(flow).grownSlices, wizardOf(flow).busy]
  const states = [undoDrawing, undoDrawing, undoDrawing, redoDrawing, redoDrawing, redoDrawing].map((go) => {
    go()
    return steps()
  })
  expect(states).toEqual([[5, 30, 16, null], [5, 20, 15, null], [4, 20, 0, null], [5, 20, 15, null], [5, 30, 16, null], [1, undefined, 0, null]])
})

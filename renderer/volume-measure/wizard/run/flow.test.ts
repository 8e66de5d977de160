import { expect, it, vi } from 'vitest'
import { measuredCell } from '../../../../tests/measured-cell.ts'
import { showDrawingsOn } from '../../../imaging/index.ts'
import { activateLesion, activeLesion, NOTHING_DRAWN } from '../../../lesions/index.ts'
import { redoDrawing, undoDrawing } from '../../../tools/index.ts'
import { beginNewLesion } from '../../cards/new-lesion.ts'
import { editLesion } from '../../measured/edit-lesion.ts'
import { tellSet, wizardOf } from './flow.ts'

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

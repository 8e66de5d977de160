import { expect, test, vi } from 'vitest'
import { image, installHost, settle } from '../../../tests/host-stub.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { applyVolumeOp, type StudyResults } from '#shared/lesions/apply-volume-op.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { showDrawingsOn } from '../../imaging/index.ts'
import { addLesion, changeLesion, NOTHING_DRAWN } from '../../lesions/index.ts'
import { allCells, scanSession } from '../../session/index.ts'
import { fillSlots } from '../../session/cells/grid.ts'
import { redoDrawing, undoDrawing } from '../../tools/index.ts'
import { measuredSeriesOf } from '../measured/measured-cell.ts'
import { resultsOfStudy, savedOf } from '../results/study-results.ts'
import { deleteLesion } from './delete-lesion.ts'
import { deleteAllSaved, deleteSaved } from './delete-saved.ts'
import { putInList } from './open-saved.ts'

vi.mock('../../imaging/index.ts', async (load) => ({ ...(await load<object>()), cellView: () => ({ imageIds: () => ['image'] }) }))
showDrawingsOn('image')

const record = savedLesion('a', 'Lesion 1')

/** The cells of a study in which the record is open, and the file that the host keeps. */
async function openIn(study: string, series: readonly string[], isReadOnly = false) {
  let file: StudyResults = { remember: true, results: [record] }
  installHost({ volumeMeasure: {
    load: async () => ({ ...file, notice: null }),
    async apply(_study, op) {
      if (isReadOnly) return { ok: false, code: 'write_failed' }
      file = applyVolumeOp(file, op)!
      return { ok: true, ...file }
    },
  } })
  scanSession.setState({ index: buildDicomIndex(series.map((each) => image(each, 1, { studyInstanceUID: study }))) })
  fillSlots(series)
  const cells = allCells().filter(({ seriesUID }) => series.includes(seriesUID))
  const measured = measuredSeriesOf(cells[0]!.listed.getState())
  const drawing = { ...NOTHING_DRAWN, marks: { first: '1' } }
  for (const { lesions } of cells) {
    lesions.setState(({ lesions: [lesion] }) => ({ lesions: [{ ...lesion!, recordId: record.id, drawing, saved: { record, drawing } }] }))
  }
  await vi.waitFor(() => expect(savedOf(measured)).toEqual([record]))
  return { measured, stored: () => file.results, open: () => cells.map(({ lesions }) => lesions.getState().lesions[0]!) }
}

test('a saved lesion that could not be deleted stays on its image', async () => {
  const { measured, open } = await openIn('refused', ['refused'], true)
  const before = open()
  deleteSaved(measured, record)
  await settle()
  expect(open()).toEqual(before)
})

test('a deleted lesion leaves lesions that are saved apart in two cells, and undo brings it back to both', async () => {
  const { measured, stored, open } = await openIn('two', ['left', 'right'])
  const before = open()
  deleteSaved(measured, record)
  for (let times = 0; times < 2; times++) {
    await settle()
    expect([stored(), new Set([record.id, ...open().map(({ recordId }) => recordId)]).size]).toEqual([[], 3])
    undoDrawing()
    await settle()
    expect([stored(), open()]).toEqual([[record], before])
    redoDrawing()
  }
  // The file is not written yet.
  undoDrawing()
  await settle()
  expect([stored(), open()]).toEqual([[record], before])
})

test('redo of "Delete all" leaves a lesion that was saved after undo', async () => {
  const { measured, stored } = await openIn('all', ['all'])
  deleteAllSaved(measured)
  await settle()
  expect(stored()).toEqual([])
  undoDrawing()
  await settle()
  const later = savedLesion('b', 'Lesion 2')
  await resultsOfStudy('all').save([later])
  redoDrawing()
  await settle()
  expect(stored()).toEqual([later])
  undoDrawing()
  await settle()
  expect(stored()).toEqual([later, record])
})

test('undo brings a lesion back to the list once, though the user has opened the saved one again', async () => {
  const { open } = await openIn('again', ['again'])
  const [cell] = allCells() as [ReturnType<typeof allCells>[number]]
  const [deleted] = open()
  cell.lesions.setState((list) => addLesion(list, 'next'))
  deleteLesion(cell, deleted!.id)
  const opened = putInList(cell, record, deleted!.drawing)
  undoDrawing()
  expect(cell.lesions.getState().lesions.map(({ id }) => id)).toEqual([deleted!.id])
  // "Keep both" makes it a lesion of its own.
  cell.lesions.setState((list) => changeLesion(list, deleted!.id, (lesion) => ({ ...lesion, recordId: 'b' })))
  redoDrawing()
  expect(cell.lesions.getState().lesions.map(({ id }) => id)).toEqual([opened])
  undoDrawing()
  expect(cell.lesions.getState().lesions.map(({ id }) => id)).toEqual([deleted!.id])
})

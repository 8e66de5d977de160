import { expect, test } from 'vitest'
import { applyVolumeOp, type StudyResults } from '#shared/lesions/apply-volume-op.ts'
import type { VolumeStoreOp } from '#shared/lesions/volume-records.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { image, installHost, settle } from '../../../tests/host-stub.ts'
import { changeLesion, NOTHING_DRAWN, type LesionDrawing } from '../../lesions/index.ts'
import { allCells, scanSession } from '../../session/index.ts'
import { fillSlots } from '../../session/cells/grid.ts'
import { measuredSeriesOf } from '../measured/measured-cell.ts'
import { deleteSaved } from './delete-saved.ts'
import { saveLesions, saves } from './save-lesions.ts'
import { saveErrorText } from './why-not-savable.ts'

const slices = (...numbers: readonly number[]) => buildDicomIndex(numbers.map((n) => image('growing', n, {
  imagePositionPatient: [0, 0, n * 5], imageOrientationPatient: [1, 0, 0, 0, 1, 0], pixelSpacing: [1, 1], rows: 50, columns: 50,
})))
const measured: LesionDrawing = {
  ...NOTHING_DRAWN,
  lines: { a: { image: 'growing.1', from: [0, 0], to: [40, 0] }, b: { image: 'growing.1', from: [0, 0], to: [0, 20] } },
  marks: { first: 'growing.1', last: 'growing.3' },
}

test('a lesion is saved once all images of its series are there, with the height that it has by then', async () => {
  const saved: VolumeStoreOp[] = []
  installHost({ volumeMeasure: {
    load: async () => ({ remember: true, results: [], notice: null }),
    async apply(_, op) {
      saved.push(op)
      return { ok: true, remember: true, results: op.type === 'upsertMany' ? op.records : [] }
    },
  } })
  scanSession.setState({ scanStatus: 'scanning', index: slices(1, 3) })
  fillSlots(['growing'])
  const [cell] = allCells() as [ReturnType<typeof allCells>[number]]
  cell.lesions.setState((list) => changeLesion(list, list.activeId, (lesion) => ({ ...lesion, drawing: measured })))
  const saving = saveLesions(cell, [cell.lesions.getState().activeId])
  await settle()
  expect(saved).toEqual([])
  scanSession.setState({ index: slices(1, 2, 3) })
  scanSession.setState({ scanStatus: 'done' })
  await saving
  expect(saved).toMatchObject([{ type: 'upsertMany', records: [{ volumeCm3: (40 * 20 * 15) / 2000, spacingMm: 5 }] }])
})

test('a lesion whose record is deleted while its changes are being saved is stored once', async () => {
  let file: StudyResults = { remember: true, results: [] }
  installHost({ volumeMeasure: {
    load: async () => ({ ...file, notice: null }),
    async apply(_, op) {
      file = applyVolumeOp(file, op)!
      return { ok: true, ...file }
    },
  } })
  const [cell] = allCells() as [ReturnType<typeof allCells>[number]]
  const saveUpTo = (last: string) => {
    cell.lesions.setState((list) => changeLesion(list, list.activeId, (lesion) => ({ ...lesion, drawing: { ...measured, marks: { ...measured.marks, last } } })))
    return saveLesions(cell, [cell.lesions.getState().activeId])
  }
  await saveUpTo('growing.2')
  const saving = saveUpTo('growing.3')
  deleteSaved(measuredSeriesOf(cell.listed.getState()), file.results[0]!)
  await saving
  await saveUpTo('growing.2')
  expect(file.results).toHaveLength(1)
})

test('what goes wrong before anything is written is told in words, and not as a full disk', async () => {
  const [cell] = allCells() as [ReturnType<typeof allCells>[number]]
  const broken = new Map([['growing.1', { get runs(): never { throw new RangeError('Array buffer allocation failed') } }]]) as unknown as LesionDrawing['regions']
  cell.lesions.setState((list) => changeLesion(list, list.activeId, (lesion) => ({ ...lesion, drawing: { ...measured, regions: broken } })))
  const { lesions: [lesion] } = cell.lesions.getState()
  await saveLesions(cell, [lesion!.id])
  expect(saveErrorText(saves.getState().errors.get(lesion!.id)!, lesion!, [])).toMatch(/^Could not save because of a fault/)
})

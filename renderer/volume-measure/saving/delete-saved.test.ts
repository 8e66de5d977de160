import { expect, test, vi } from 'vitest'
import { image, installHost } from '../../../tests/host-stub.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { NOTHING_DRAWN } from '../../lesions/index.ts'
import { allCells, scanSession } from '../../session/index.ts'
import { fillSlots } from '../../session/cells/grid.ts'
import { measuredSeriesOf } from '../measured/measured-cell.ts'
import { savedOf } from '../results/study-results.ts'
import { deleteSaved } from './delete-saved.ts'

const record = savedLesion('a', 'Lesion 1')

test('a saved lesion that could not be deleted stays on its image', async () => {
  installHost({ volumeMeasure: {
    load: async () => ({ remember: true, results: [record], notice: null }),
    apply: async () => ({ ok: false, code: 'write_failed' }),
  } })
  scanSession.setState({ index: buildDicomIndex([image('refused', 1, { studyInstanceUID: 'refused' })]) })
  fillSlots(['refused'])
  const [{ lesions, listed }] = allCells() as [ReturnType<typeof allCells>[number]]
  const drawing = { ...NOTHING_DRAWN, marks: { first: '1' } }
  const saved = { record, drawing }
  lesions.setState(({ lesions: [lesion] }) => ({ lesions: [{ ...lesion!, drawing, saved }] }))
  await deleteSaved(measuredSeriesOf(listed.getState()), record)
  expect(lesions.getState().lesions[0]).toMatchObject({ drawing, saved })
})

test('a saved lesion that is open in two cells leaves lesions that are saved apart once it is deleted', async () => {
  installHost({ volumeMeasure: {
    load: async () => ({ remember: true, results: [record], notice: null }),
    apply: async () => ({ ok: true, remember: true, results: [] }),
  } })
  scanSession.setState({ index: buildDicomIndex([image('left'), image('right')]) })
  fillSlots(['left', 'right'])
  const cells = allCells()
  const series = measuredSeriesOf(cells[0]!.listed.getState())
  for (const { lesions } of cells) {
    lesions.setState(({ lesions: [lesion] }) => ({
      lesions: [lesion!, { ...lesion!, id: 'open', recordId: record.id, saved: { record, drawing: NOTHING_DRAWN } }],
    }))
  }
  await vi.waitFor(() => expect(savedOf(series)).toEqual([record]))
  await deleteSaved(series, record)
  const ids = cells.flatMap(({ lesions }) => lesions.getState().lesions.map(({ recordId }) => recordId))
  expect(new Set(ids).size).toBe(4)
})

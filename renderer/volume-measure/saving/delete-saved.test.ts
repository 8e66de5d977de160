import { expect, test, vi } from 'vitest'
import { installHost } from '../../../tests/host-stub.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { cellLesions } from '../lesions/cell-lesions.ts'
import { NOTHING_DRAWN } from '../lesions/lesion.ts'
import { savedOf } from '../results/study-results.ts'
import { namesIn } from './build-record.ts'
import { deleteSaved } from './delete-saved.ts'

const record = savedLesion('a', 'Lesion 1')
const series = { studyInstanceUID: '1', seriesInstanceUID: '2', seriesDescription: '', modality: 'CT', instances: [] }

test('a saved lesion that is open keeps its name to itself, and once deleted leaves lesions that are saved apart', async () => {
  installHost({ volumeMeasure: {
    load: async () => ({ remember: true, results: [record], notice: null }),
    apply: async () => ({ ok: true, remember: true, results: [] }),
  } })
  const cells = ['left', 'right'].map(cellLesions)
  for (const cell of cells) {
    cell.setState(({ lesions: [lesion] }) => ({
      series,
      lesions: [lesion!, { ...lesion!, id: 'open', recordId: record.id, saved: { record, drawing: NOTHING_DRAWN } }],
    }))
  }
  await vi.waitFor(() => expect(savedOf(series)).toEqual([record]))
  expect(new Set(namesIn(cells[0]!.getState()).values()).size).toBe(2)

  await deleteSaved(series, record)
  const ids = cells.flatMap((cell) => cell.getState().lesions.map(({ recordId }) => recordId))
  expect(new Set(ids).size).toBe(4)
})

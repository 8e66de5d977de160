import { expect, test } from 'vitest'
import { installHost } from '../../../tests/host-stub.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { cellLesions } from '../lesions/cell-lesions.ts'
import { NOTHING_DRAWN } from '../lesions/lesion.ts'
import { discardAndLeave, isLeaveDirty, pendingLeave, requestLeave } from './leaving.ts'

test('a lesion that has been deleted elsewhere is asked about once', () => {
  installHost({ volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) } })
  const cell = cellLesions('cell')
  const drawing = { ...NOTHING_DRAWN, marks: { first: '1' } }
  cell.setState(({ lesions: [lesion] }) => ({
    series: { studyInstanceUID: '1', seriesInstanceUID: '2', seriesDescription: '', modality: 'CT', instances: [] },
    lesions: [{ ...lesion!, drawing, saved: { record: savedLesion('a'), drawing } }],
  }))
  requestLeave({ viewportIds: ['cell'], scope: 'all' }, () => {})
  expect(pendingLeave.getState().leave).not.toBeNull()
  discardAndLeave()
  expect(isLeaveDirty(['cell'])).toBe(false)
})

import { expect, test } from 'vitest'
import { installHost } from '../../../tests/host-stub.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { measuredCell } from '../../../tests/measured-cell.ts'
import { NOTHING_DRAWN } from '../../lesions/index.ts'
import { discardAndLeave, isLeaveDirty, pendingLeave, requestLeave } from './leaving.ts'

test('a lesion that has been deleted elsewhere is asked about once', () => {
  installHost({ volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) } })
  const cell = measuredCell()
  const drawing = { ...NOTHING_DRAWN, marks: { first: '1' } }
  cell.lesions.setState(({ lesions: [lesion] }) => ({
    lesions: [{ ...lesion!, drawing, saved: { record: savedLesion('a'), drawing } }],
  }))
  requestLeave({ cells: [cell], scope: 'all' }, () => {})
  expect(pendingLeave.getState().leave).not.toBeNull()
  discardAndLeave()
  expect(isLeaveDirty([cell])).toBe(false)
})

import { expect, test } from 'vitest'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { cellLesions } from '../lesions/cell-lesions.ts'
import { NOTHING_DRAWN } from '../lesions/lesion.ts'
import { followSaved } from './open-saved.ts'

const cell = cellLesions('cell')
const first: VolumeResultRecord = { ...savedLesion('a'), method: 'abc', outlines: [] }
const later: VolumeResultRecord = { ...first, createdAt: '2024-01-02', name: 'Cyst', abcSlices: { firstSop: '1', lastSop: '2' } }

test('an open lesion follows what is saved of it elsewhere, unless it has been drawn on', () => {
  const { lesions: [lesion] } = cell.getState()
  const stack = { images: ['1', '2'].map((uid) => ({ uid, rows: 8, columns: 8 })), places: new Map([['1', 0], ['2', 1]]) }
  const after = (drawing: typeof NOTHING_DRAWN) => {
    cell.setState({ stack, lesions: [{ ...lesion!, drawing, saved: { record: first, drawing: NOTHING_DRAWN } }] })
    followSaved('cell', [later])
    return cell.getState().lesions[0]!
  }
  expect(after(NOTHING_DRAWN)).toMatchObject({ drawing: { marks: { first: '1', last: '2' } }, saved: { record: later } })
  const own = { ...NOTHING_DRAWN, marks: { first: '2' } }
  expect(after(own)).toMatchObject({ drawing: own, saved: { record: later } })
})

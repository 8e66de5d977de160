import { expect, test } from 'vitest'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { measuredCell } from '../../../tests/measured-cell.ts'
import { NOTHING_DRAWN } from '../../lesions/index.ts'
import { followSaved } from './open-saved.ts'

const cell = measuredCell(['1', '2'].map((sopInstanceUID) => ({ filePath: sopInstanceUID, sopInstanceUID, hasPixelData: true, rows: 8, columns: 8 })))
const first: VolumeResultRecord = { ...savedLesion('a'), method: 'abc', outlines: [] }
const later: VolumeResultRecord = { ...first, createdAt: '2024-01-02', name: 'Cyst', abcSlices: { firstSop: '1', lastSop: '2' } }

test('an open lesion follows a save in another cell; with unsaved changes it waits for the user to choose', () => {
  const { lesions: [lesion] } = cell.lesions.getState()
  const after = (drawing: typeof NOTHING_DRAWN) => {
    cell.lesions.setState({ lesions: [{ ...lesion!, drawing, saved: { record: first, drawing: NOTHING_DRAWN } }] })
    followSaved(cell, [later])
    return cell.lesions.getState().lesions[0]!
  }
  expect(after(NOTHING_DRAWN)).toMatchObject({ drawing: { marks: { first: '1', last: '2' } }, saved: { record: later } })
  const own = { ...NOTHING_DRAWN, marks: { first: '2' } }
  expect(after(own)).toMatchObject({ drawing: own, saved: { record: first } })
})

import { expect, test } from 'vitest'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { installHost } from '../../../tests/host-stub.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { measuredCell } from '../../../tests/measured-cell.ts'
import { NOTHING_DRAWN, type Lesion, type LesionDrawing } from '../../lesions/index.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { followSaved } from './open-saved.ts'
import { savedElsewhere } from './unsaved.ts'

const cell = measuredCell(['1', '2'].map((sopInstanceUID) => ({ filePath: sopInstanceUID, sopInstanceUID, hasPixelData: true, rows: 8, columns: 8 })))
const first: VolumeResultRecord = { ...savedLesion('a'), method: 'abc', outlines: [] }
const later: VolumeResultRecord = { ...first, createdAt: '2024-01-02', name: 'Cyst', abcSlices: { firstSop: '1', lastSop: '2' } }
const own = { ...NOTHING_DRAWN, marks: { first: '2' } }

/** The lesion once the window has heard that the study's file has the later version. */
async function after(drawing: LesionDrawing, separated = new Map<string, VolumeResultRecord>()): Promise<Lesion> {
  installHost({ volumeMeasure: { load: async () => ({ remember: true, results: [later], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) } })
  const [lesion] = cell.lesions.getState().lesions
  const study = resultsOfStudy('1')
  await study.reload()
  study.state.setState({ separated })
  cell.lesions.setState({ lesions: [{ ...lesion!, drawing, saved: { record: first, drawing: NOTHING_DRAWN } }] })
  followSaved(cell)
  return cell.lesions.getState().lesions[0]!
}

test('an open lesion follows a save in another cell; with unsaved changes it waits for the user to choose', async () => {
  expect(await after(NOTHING_DRAWN)).toMatchObject({ drawing: { marks: { first: '1', last: '2' } }, saved: { record: later } })
  expect(await after(own)).toMatchObject({ drawing: own, saved: { record: first } })
})

test('a drawing that undo brings back from before another window has saved does not replace that version unasked', async () => {
  const followed = await after(NOTHING_DRAWN)
  expect(savedElsewhere({ ...followed, drawing: own }, [later])).toBe(later)
  const changed = { ...followed.drawing, marks: { first: '1' } }
  expect(savedElsewhere({ ...followed, drawing: changed }, [later])).toBeUndefined()
})

test('a lesion of which two windows held a version on screen goes on with the record that its own version has got', async () => {
  const record = { ...first, id: 'new', color: 'blue' }
  expect(await after(NOTHING_DRAWN, new Map([['a', record]]))).toMatchObject({ recordId: 'new', color: 'blue', drawing: NOTHING_DRAWN, saved: { record } })
})

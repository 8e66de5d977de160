import { expect, test } from 'vitest'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { installHost } from '../../../tests/host-stub.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { measuredCell } from '../../../tests/measured-cell.ts'
import type { Region } from '../../../workers/lesions/region.ts'
import { isSavedShown, NOTHING_DRAWN, type Lesion, type LesionDrawing } from '../../lesions/index.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { followSaved } from './open-saved.ts'
import { savedElsewhere } from './unsaved.ts'

const cell = measuredCell(['1', '2'].map((sopInstanceUID) => ({ filePath: sopInstanceUID, sopInstanceUID, hasPixelData: true, rows: 8, columns: 8 })))
const first: VolumeResultRecord = { ...savedLesion('a'), method: 'abc', outlines: [] }
const later: VolumeResultRecord = { ...first, createdAt: '2024-01-02', name: 'Cyst', abcSlices: { firstSop: '1', lastSop: '2' } }
const own = { ...NOTHING_DRAWN, marks: { first: '2' } }

/** The lesion once the window has heard that the study's file has the later version. */
async function after(drawing: LesionDrawing, separated = new Map<string, VolumeResultRecord>(), version = later): Promise<Lesion> {
  installHost({ volumeMeasure: { load: async () => ({ remember: true, results: [version], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) } })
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
  const threshold = { seed: null, seedValue: null, low: 10, high: 30, sliderMin: 0, sliderMax: 100, boxPx: null }
  expect(await after(NOTHING_DRAWN, undefined, { ...later, method: 'auto', threshold })).toMatchObject({ wizard: { step: 5, range: { high: 30 } } })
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

const disc = (x: number): Region => ({ x, y: 2, width: 3, height: 3, resolution: 1, runs: [9], startsWithOne: true })
const outlined = (...outlines: readonly (readonly [slice: number, x: number])[]): LesionDrawing =>
  ({ ...NOTHING_DRAWN, regions: new Map(outlines.map(([slice, x]) => [`s${slice}`, disc(x)])) })
const measuredAt = (x: number): LesionDrawing =>
  ({ ...NOTHING_DRAWN, lines: { a: { image: 's3', from: [x, 0], to: [x + 5, 0] }, b: { image: 's3', from: [x, -2], to: [x, 2] } }, marks: { first: 's2', last: 's5' } })

test.each<[string, LesionDrawing, LesionDrawing, boolean]>([
  ['outlines that were corrected', outlined([2, 10], [6, 10]), outlined([2, 12], [3, 40]), true],
  ['an outline between the old ones', outlined([2, 10], [6, 10]), outlined([4, 11]), true],
  ['outlines around the old one', outlined([4, 10]), outlined([2, 10], [6, 10]), true],
  ['a lesion beside the old one', outlined([2, 10], [6, 10]), outlined([2, 20], [4, 20]), false],
  ['a lesion above the old one', outlined([2, 10], [4, 10]), outlined([6, 10], [7, 10]), false],
  ['nothing', outlined([2, 10]), NOTHING_DRAWN, false],
  ['diameters drawn anew', measuredAt(10), measuredAt(12), true],
  ['diameters of another lesion', measuredAt(10), measuredAt(30), false],
])('what is drawn after a save replaces the saved lesion only in its place: %s', async (_, drawing, drawn, replaces) => {
  const series = measuredCell(Array.from({ length: 9 }, (__, slice) => ({
    filePath: `s${slice}`, sopInstanceUID: `s${slice}`, hasPixelData: true, rows: 64, columns: 64, imagePositionPatient: [0, 0, slice], imageOrientationPatient: [1, 0, 0, 0, 1, 0],
  })))
  const [lesion] = series.lesions.getState().lesions
  const opened: Lesion = { ...lesion!, recordId: later.id, color: later.color, drawing, saved: { record: later, drawing } }
  const show = (change: Partial<Lesion>) => {
    series.lesions.setState(({ lesions: [now] }) => ({ lesions: [{ ...now!, ...change }] }))
    followSaved(series)
    return series.lesions.getState().lesions[0]!
  }
  series.lesions.setState({ shownSaved: { all: true, except: new Set() } })
  show(opened)
  const now = show({ drawing: drawn })
  // Nor is what was deleted still on the image.
  expect(isSavedShown(series.lesions.getState().shownSaved, later.id)).toBe(replaces)
  expect([now.saved !== null, now.recordId === later.id, now.color === later.color]).toEqual([replaces, replaces, replaces])
  // Undo brings the saved lesion back.
  expect(show({ drawing })).toEqual({ ...opened, former: undefined })
})

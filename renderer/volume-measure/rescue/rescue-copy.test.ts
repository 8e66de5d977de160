import { beforeEach, expect, test } from 'vitest'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { parseVolumeResult } from '../../../main/stores/volume-result.ts'
import { installHost } from '../../../tests/host-stub.ts'
import { measuredCell } from '../../../tests/measured-cell.ts'
import { withPolygon } from '../../../workers/lesions/drawing/draw.ts'
import { changeLesion, NOTHING_DRAWN, type Lesion, type LesionDrawing } from '../../lesions/index.ts'
import { measuredIn } from '../measured/measured-cell.ts'
import { savedOutlines } from '../results/saved-drawing.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { followSaved } from '../saving/open-saved.ts'
import { bringBack, isCopyOfSaved, rescueCopyOf } from './rescue-copy.ts'

const SIZE = { rows: 500, columns: 500 }
const newCell = () => measuredCell(['1', '2', '3'].map((sopInstanceUID) => ({
  filePath: sopInstanceUID, sopInstanceUID, hasPixelData: true, ...SIZE, pixelSpacing: [1, 1],
  imagePositionPatient: [0, 0, Number(sopInstanceUID)], imageOrientationPatient: [1, 0, 0, 0, 1, 0],
})))
const region = withPolygon(undefined, [[5, 5], [20, 5], [20, 30]], 'add', SIZE)!
/** So large that the file has only the lines around it. */
const organ = withPolygon(undefined, [[100, 100], [420, 180], [300, 400]], 'add', SIZE)!
const outlined: LesionDrawing = { ...NOTHING_DRAWN, regions: new Map([['2', region], ['3', region]]) }
const lines: LesionDrawing = { ...NOTHING_DRAWN, lines: { a: { image: '2', from: [1, 2], to: [3, 4] } } }

beforeEach(() => installHost({ volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) } }))

/** The copy of a lesion, as the host stores it. */
function copyOf(drawing: LesionDrawing, to: Partial<Lesion> = {}): VolumeResultRecord | undefined {
  const cell = newCell()
  cell.lesions.setState((now) => changeLesion(now, now.activeId, (lesion) => ({ ...lesion, drawing, ...to })))
  const copy = rescueCopyOf(cell.lesions.getState().lesions[0]!, measuredIn(cell))
  return copy && parseVolumeResult(JSON.parse(JSON.stringify(copy)))
}

function broughtBack(copy: VolumeResultRecord, stored: readonly VolumeResultRecord[] = [], cell = newCell()): Lesion {
  expect(bringBack(cell, copy, stored)).toBe(true)
  return cell.lesions.getState().lesions[0]!
}

test.each([['outlines', outlined, 'slice'], ['a diameter', lines, 'abc']])('%s come back, unsaved as they were', (_, drawing, method) => {
  const copy = copyOf(drawing)!
  expect(broughtBack(copy)).toMatchObject({ recordId: copy.id, drawing, method, saved: null })
})

test.each<[string, LesionDrawing, LesionDrawing]>([
  ['outlines', outlined, { ...outlined, regions: new Map([['1', region], ['2', region]]) }],
  ['large outlines', { ...outlined, regions: new Map([['2', organ]]) }, { ...outlined, regions: new Map([['2', withPolygon(organ, [[9, 9], [10, 9], [10, 10], [9, 10]], 'add', SIZE)!]]) }],
  ['a diameter', lines, { ...lines, marks: { first: '1', last: '3' } }],
])('%s that were saved right before the program ended are not unsaved as well, but the smallest change of them is', async (_, drawing, changed) => {
  const measured = measuredIn(newCell())
  const record = { ...copyOf(drawing)!, createdAt: '2024', ...(drawing.regions.size > 0 && (await savedOutlines(drawing, measured.stack))) }
  expect(isCopyOfSaved(copyOf(drawing, { recordId: record.id })!, [record], measured)).toBe(true)
  expect(isCopyOfSaved(copyOf(changed, { recordId: record.id })!, [record], measured)).toBe(false)
})

test('lesions come back under their own numbers, in whatever order', () => {
  const cell = newCell()
  for (const n of [4, 1]) expect(bringBack(cell, copyOf(outlined, { n })!, [])).toBe(true)
  expect(cell.lesions.getState()).toMatchObject({ lesions: [{ n: 4 }, { n: 1 }], nextN: 5 })
})

test('the lesion that the user has begun meanwhile stays the one that he draws, with its number', () => {
  const cell = newCell()
  const { activeId } = cell.lesions.getState()
  cell.lesions.setState((now) => changeLesion(now, activeId, (lesion) => ({ ...lesion, drawing: outlined })))
  expect(bringBack(cell, copyOf(outlined)!, [])).toBe(true)
  expect(cell.lesions.getState()).toMatchObject({ activeId, lesions: [{ n: 1 }, { n: 2 }], nextN: 3 })
})

test('there is no copy before anything is on an image', () => expect(copyOf(NOTHING_DRAWN)).toBeUndefined())

test('a change of a saved lesion comes back as that, unless the lesion has been changed or deleted elsewhere since', () => {
  const record = { ...copyOf(lines)!, name: 'Cyst', createdAt: '2024' }
  const copy = copyOf(outlined, { recordId: record.id, saved: { record, drawing: lines } })!
  expect(broughtBack(copy, [record])).toMatchObject({ recordId: record.id, drawing: outlined, saved: { record, drawing: lines } })
  expect(broughtBack(copy)).toMatchObject({ recordId: record.id, saved: null })
  const newer = [{ ...record, createdAt: '2025' }]
  const cell = newCell()
  resultsOfStudy(measuredIn(cell).series.studyInstanceUID).state.setState({ results: newer })
  cell.lesions.subscribe(() => followSaved(cell))
  const apart = broughtBack(copy, newer, cell)
  expect(apart).toMatchObject({ drawing: outlined, saved: null })
  expect(apart.recordId).not.toBe(record.id)
})

/*
 * Checks which parts of a lesion survive and that their volumes add up. The mocked editing module
 * reads and replaces the one `drawing` variable, so each test sets it first and then looks at what
 * was left there.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { areaOf, regionOf, type Region } from '../../../workers/lesions/region.ts'
import { measuredCell } from '../../../tests/measured-cell.ts'
import { keepLargestPart, partsOfLesion, volumeOfPartsCm3 } from './lesion-parts.ts'
import { NOTHING_DRAWN, type LesionDrawing } from '../../lesions/index.ts'
import type { Stack } from '../measured/stack.ts'

let drawing: LesionDrawing | undefined
// Vitest lifts this call above the imports, so the functions read `drawing` only when called.
vi.mock('../measured/edit-lesion.ts', () => ({
  drawingOf: () => drawing,
  editLesion: (_cell: unknown, _lesion: string, edit: (before: LesionDrawing) => LesionDrawing) => (drawing = edit(drawing!)),
  forgetNote: () => {},
}))
beforeEach(() => vi.stubGlobal('Worker', undefined))

const rows = (...lines: string[]): Region =>
  regionOf({ x: 2, y: 2, width: lines[0]!.length, height: lines.length, resolution: 1, inside: Uint8Array.from(lines.join(''), (cell) => (cell === '#' ? 1 : 0)) })!
const block = rows('###', '###', '###')
/**
 * The fringe is 8 pixels long but one pixel thick, so the 3 x 3 block has the larger core.
 */
const withFringe = rows('###.########', '###.........', '###.........')
const speck = rows('#')
const images = ['a', 'b', 'c'].map((uid) => ({ uid, rows: 20, columns: 20 }))
const stack: Stack = { images, indices: new Map(images.map(({ uid }, index) => [uid, index])) }

// In the first case, the blocks on a and c count as one part although b between them has no
// outline.
test.each<[string, string, Record<string, Region>, Record<string, Region>]>([
  ['goes with its slices, but not what lies on images of elsewhere', 'removed', { a: withFringe, c: block, else: speck }, { a: block, c: block, else: speck }],
  ['is all there is', 'onePart', { a: block }, { a: block }],
  ['is missing', 'empty', { else: speck }, { else: speck }],
])('the largest part %s', async (_, result, before, after) => {
  drawing = { ...NOTHING_DRAWN, regions: new Map(Object.entries(before)) }
  expect(await keepLargestPart(measuredCell(), 'lesion', stack)).toBe(result)
  expect(Object.fromEntries(drawing!.regions)).toEqual(after)
})

test('no part is removed from a lesion that has changed since it was split', async () => {
  drawing = { ...NOTHING_DRAWN, regions: new Map([['a', withFringe]]) }
  const working = keepLargestPart(measuredCell(), 'lesion', stack)
  // The copy has the same regions but is another object. The comparison is by identity, so even
  // this counts as a change while the split is still running.
  const later = (drawing = { ...drawing })
  expect(await working).toBe('changed')
  expect(drawing).toBe(later)
})

test('parts drawn finer than the pixels are together as large as the lesion', async () => {
  // At resolution 8, the gap of 16 columns is two pixels wide. The outline starts at 13, which is
  // no multiple of 8, so its edges run through pixels.
  const fine = regionOf({ x: 13, y: 13, width: 62, height: 30, resolution: 8, inside: Uint8Array.from({ length: 62 * 30 }, (_, at) => (at % 62 < 30 || at % 62 > 45 ? 1 : 0)) })!
  const measured: Stack = { ...stack, images: images.map((image) => ({ ...image, pixelSpacing: [0.5, 2] })), spacingMm: 3 }
  const found = await partsOfLesion({ ...NOTHING_DRAWN, regions: new Map([['a', fine], ['b', fine]]) }, measured)
  expect(found!.parts).toHaveLength(2)
  expect(volumeOfPartsCm3(found!, found!.parts, true)).toBeCloseTo((2 * areaOf(fine) * 0.5 * 2 * 3) / 1000)
})

import { beforeEach, expect, test, vi } from 'vitest'
import { regionOf, type Region } from '../../../workers/lesions/region.ts'
import { keepLargestPart } from './lesion-parts.ts'
import { NOTHING_DRAWN, type LesionDrawing } from '../lesions/lesion.ts'
import type { Stack } from '../lesions/stack.ts'

let drawing: LesionDrawing | undefined
vi.mock('../lesions/edit-lesion.ts', () => ({
  drawingOf: () => drawing,
  editLesion: (_viewport: string, _lesion: string, edit: (before: LesionDrawing) => LesionDrawing) => (drawing = edit(drawing!)),
}))
beforeEach(() => vi.stubGlobal('Worker', undefined))

const rows = (...lines: string[]): Region =>
  regionOf({ x: 2, y: 2, width: lines[0]!.length, height: lines.length, resolution: 1, inside: Uint8Array.from(lines.join(''), (cell) => (cell === '#' ? 1 : 0)) })!
const block = rows('###', '###', '###')
const withFringe = rows('###.########', '###.........', '###.........')
const speck = rows('#')
const images = ['a', 'b', 'c'].map((uid) => ({ uid, rows: 20, columns: 20 }))
const stack: Stack = { images, places: new Map(images.map(({ uid }, place) => [uid, place])) }

test.each<[string, string, Record<string, Region>, Record<string, Region>]>([
  ['goes with its slices, but not what lies on images of elsewhere', 'removed', { a: withFringe, c: block, else: speck }, { a: block, c: block, else: speck }],
  ['is all there is', 'onePart', { a: block }, { a: block }],
  ['is missing', 'empty', { else: speck }, { else: speck }],
])('the largest part %s', async (_, result, before, after) => {
  drawing = { ...NOTHING_DRAWN, regions: new Map(Object.entries(before)) }
  expect(await keepLargestPart('cell', 'lesion', stack)).toBe(result)
  expect(Object.fromEntries(drawing!.regions)).toEqual(after)
})

test('what was drawn on meanwhile is left alone', async () => {
  drawing = { ...NOTHING_DRAWN, regions: new Map([['a', withFringe]]) }
  const working = keepLargestPart('cell', 'lesion', stack)
  const later = (drawing = { ...drawing })
  expect(await working).toBe('changed')
  expect(drawing).toBe(later)
})

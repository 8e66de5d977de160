import { expect, test } from 'vitest'
import { withPolygon } from '../../../workers/lesions/drawing/draw.ts'
import { NOTHING_DRAWN, type LesionDrawing } from '../../lesions/index.ts'
import { withRegion } from '../measured/edit-lesion.ts'
import { gapsOf } from '../measured/slice-gaps.ts'
import type { Stack } from '../measured/stack.ts'
import { drawingOfSaved, savedLines, savedOutlines } from './saved-drawing.ts'

const stackOf = (...uids: string[]): Stack =>
  ({ images: uids.map((uid) => ({ uid, rows: 50, columns: 50 })), indices: new Map(uids.map((uid, index) => [uid, index])) })
const region = withPolygon(undefined, [[5, 5], [20, 5], [20, 30]], 'add', { rows: 50, columns: 50 })!

test('outlines come back on their images, wherever these lie by then, and all or none', async () => {
  const drawing: LesionDrawing = { ...NOTHING_DRAWN, regions: new Map([['b', region], ['a', region]]) }
  const saved = await savedOutlines(drawing, stackOf('a', 'b'))
  expect(saved.outlines.map(({ sopInstanceUID }) => sopInstanceUID)).toEqual(['a', 'b'])
  expect(drawingOfSaved({ method: 'slice', volumeCm3: 0, ...saved }, stackOf('x', 'b', 'a'))).toMatchObject(drawing)
  expect(drawingOfSaved({ method: 'slice', volumeCm3: 0, ...saved }, stackOf('a'))).toBeUndefined()
})

test('a large outline does not change each time that it is saved', async () => {
  const whole = withPolygon(undefined, [[100, 100], [420, 180], [300, 400]], 'add', { rows: 500, columns: 500 })!
  const stack: Stack = { images: [{ uid: 'a', rows: 500, columns: 500 }], indices: new Map([['a', 0]]) }
  const saved = await savedOutlines({ ...NOTHING_DRAWN, regions: new Map([['a', whole]]) }, stack)
  expect(saved.outlines[0]!.brushMaskRle).toBeUndefined()
  expect(await savedOutlines(drawingOfSaved({ method: 'slice', volumeCm3: 0, ...saved }, stack)!, stack)).toEqual(saved)
})

test('a slice rubbed out of a lesion that had grown before it was saved is not filled in again', async () => {
  const stack: Stack = { ...stackOf('a', 'b', 'c'), spacingMm: 2 }
  const saved = await savedOutlines({ ...NOTHING_DRAWN, regions: new Map(['a', 'b', 'c'].map((uid) => [uid, region])) }, stack)
  const threshold = { seed: null, seedValue: null, low: 0, high: 10, sliderMin: 0, sliderMax: 10, boxPx: null }
  const gapsWithoutB = (given: object) => gapsOf(withRegion(drawingOfSaved({ method: 'auto', volumeCm3: 1, ...saved, ...given }, stack)!, 'b', undefined), stack)
  expect(gapsWithoutB({})).toHaveLength(1)
  expect(gapsWithoutB({ threshold })).toEqual([])
})

test('nor are those that were rubbed out before, in the middle or at the end, though another one was only skipped', async () => {
  const stack: Stack = { ...stackOf('a', 'b', 'c', 'd', 'e', 'f', 'g'), spacingMm: 2 }
  const drawing: LesionDrawing = { ...NOTHING_DRAWN, regions: new Map(['a', 'c', 'e'].map((uid) => [uid, region])), grownOn: new Set(['a', 'b', 'c', 'f']) }
  const opened = drawingOfSaved({ method: 'auto', volumeCm3: 1, ...await savedOutlines(drawing, stack) }, stack)!
  const gapsWithG = (before: LesionDrawing) => gapsOf(withRegion(before, 'g', region), stack).map(({ from }) => from.slice)
  expect([gapsWithG(opened), gapsWithG(drawing)]).toEqual([[2], [2]])
  // What was drawn by hand is filled in once it is cleared, before and after.
  expect(opened.grownOn).toEqual(drawing.grownOn)
})

test('so do lines and marks', () => {
  const drawing: LesionDrawing = {
    ...NOTHING_DRAWN, lines: { a: { image: 'b', from: [1, 2], to: [3, 4] } }, marks: { first: 'c', last: 'a' },
  }
  const saved = savedLines(drawing)
  expect(drawingOfSaved({ method: 'abc', volumeCm3: 0, ...saved }, stackOf('a', 'b', 'c'))).toMatchObject(drawing)
  expect(drawingOfSaved({ method: 'abc', volumeCm3: 0, ...saved }, stackOf('b', 'c'))).toBeUndefined()
})

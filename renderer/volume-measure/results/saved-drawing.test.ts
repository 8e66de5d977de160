import { expect, test } from 'vitest'
import { withPolygon } from '../../../workers/lesions/drawing/draw.ts'
import { NOTHING_DRAWN, type LesionDrawing } from '../../lesions/index.ts'
import type { Stack } from '../measured/stack.ts'
import { drawingOfSaved, savedLines, savedOutlines } from './saved-drawing.ts'

const stackOf = (...uids: string[]): Stack =>
  ({ images: uids.map((uid) => ({ uid, rows: 50, columns: 50 })), indices: new Map(uids.map((uid, index) => [uid, index])) })
const region = withPolygon(undefined, [[5, 5], [20, 5], [20, 30]], 'add', { rows: 50, columns: 50 })!

test('outlines come back on their images, wherever these lie by then, and all or none', () => {
  const drawing: LesionDrawing = { ...NOTHING_DRAWN, regions: new Map([['b', region], ['a', region]]) }
  const saved = savedOutlines(drawing, stackOf('a', 'b'))
  expect(saved.outlines.map(({ sopInstanceUID }) => sopInstanceUID)).toEqual(['a', 'b'])
  expect(drawingOfSaved({ method: 'slice', ...saved }, stackOf('x', 'b', 'a'))).toMatchObject(drawing)
  expect(drawingOfSaved({ method: 'slice', ...saved }, stackOf('a'))).toBeUndefined()
})

test('so do lines and marks', () => {
  const drawing: LesionDrawing = {
    ...NOTHING_DRAWN, lines: { a: { image: 'b', from: [1, 2], to: [3, 4] } }, marks: { first: 'c', last: 'a' },
  }
  const saved = savedLines(drawing)
  expect(drawingOfSaved({ method: 'abc', ...saved }, stackOf('a', 'b', 'c'))).toMatchObject(drawing)
  expect(drawingOfSaved({ method: 'abc', ...saved }, stackOf('b', 'c'))).toBeUndefined()
})

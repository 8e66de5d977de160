import { expect, it } from 'vitest'
import type { PresentationGraphic } from '#shared/dicom/object-records.ts'
import { shapeOf } from './mark-shapes.ts'

/** Places a point on an image that is rotated by 90 degrees and twice as large. */
const placeOf = (x: number, y: number) => (x < 0 ? undefined : ([100 - 2 * y, 2 * x] as const))
const shape = (kind: PresentationGraphic['kind'], points: readonly number[], more: Partial<PresentationGraphic> = {}) =>
  shapeOf({ kind, points, layer: null, sopInstanceUIDs: [], ...more }, placeOf)

it.each<[string, ReturnType<typeof shape>, ReturnType<typeof shape>]>([
  ['a dot', shape('point', [1, 2]), { tag: 'circle', attributes: { cx: 96, cy: 2, r: 3 }, isDot: true }],
  ['a circle', shape('circle', [10, 10, 13, 14]), { tag: 'circle', attributes: { cx: 80, cy: 20, r: 10 } }],
  ['a line', shape('interpolated', [0, 0, 5, 0]), { tag: 'polyline', attributes: { points: '100,0 100,10' } }],
  ['an outline', shape('polyline', [0, 0, 5, 0, 0, 0], { closed: true }), { tag: 'polygon', attributes: { points: '100,0 100,10 100,0' } }],
  [
    'an ellipse', shape('ellipse', [0, 10, 20, 10, 10, 5, 10, 15]),
    { tag: 'ellipse', attributes: { cx: 80, cy: 20, rx: 20, ry: 10, transform: 'rotate(90 80 20)' } },
  ],
  ['a text at its place', shape('text', [1, 2], { text: 'a\nb', anchor: [5, 5] }), { tag: 'text', at: [90, 10], lines: ['a', 'b'], isBelow: false }],
  ['a text in its box', shape('text', [1, 2], { text: 'a' }), { tag: 'text', at: [96, 2], lines: ['a'], isBelow: true }],
  ['a circle of no size', shape('circle', [1, 1, 1, 1]), undefined],
  ['half an ellipse', shape('ellipse', [0, 10, 20, 10]), undefined],
  ['a line to nowhere', shape('polyline', [0, 0, -1, 0]), undefined],
])('draws %s', (_, drawn, expected) => {
  expect(drawn).toEqual(expected)
})

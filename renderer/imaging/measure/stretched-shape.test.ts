import { expect, test } from 'vitest'
import { along, type Vector3 } from '#shared/geometry/vectors.ts'
import { stretchedEllipse, stretchedRectangle, type FourPoints } from './stretched-shape.ts'


const plane = { up: [0, 1, 0], normal: [0, 0, 1] } as const

/** How the shape lies on its plane: the directions that it takes for right and down. */
test.each<[string, Vector3, Vector3]>([
  ['upright', [1, 0, 0], [0, 1, 0]],
  ['turned by a quarter', [0, 1, 0], [-1, 0, 0]],
  ['mirrored', [-1, 0, 0], [0, 1, 0]],
  ['aslant', [0.6, 0.8, 0], [-0.8, 0.6, 0]],
])('a shape that lies %s keeps its directions', (_, right, down) => {
  const at = (x: number, y: number): Vector3 => along([5, 5, 7], [x, right], [y, down])
  const expectPoints = (points: readonly Vector3[], places: readonly (readonly [number, number])[]) =>
    expect(points).toEqual(places.map(([x, y]) => at(x, y).map((value) => expect.closeTo(value, 9))))
  const rectangle: FourPoints = [at(0, 0), at(4, 0), at(0, 2), at(4, 2)]
  expectPoints(stretchedRectangle(rectangle, 3, at(7, 5), plane), [[0, 0], [7, 0], [0, 5], [7, 5]])
  expectPoints(stretchedRectangle(rectangle, 0, at(1, 1), plane), [[1, 1], [4, 1], [1, 2], [4, 2]])
  expectPoints(stretchedRectangle(rectangle, 1, at(-1, 1), plane), [[0, 1], [-1, 1], [0, 2], [-1, 2]])
  const ellipse: FourPoints = [at(0, -2), at(0, 2), at(-3, 0), at(3, 0)]
  expectPoints(stretchedEllipse(ellipse, 1, at(0, 5), plane), [[0, -5], [0, 5], [-3, 0], [3, 0]])
  expectPoints(stretchedEllipse(ellipse, 2, at(-4, 1), plane), [[0, -3], [0, 3], [-4, 0], [4, 0]])
})

test('a shape that was pressed flat can be pulled up again', () => {
  const flat: FourPoints = [[0, 0, 0], [4, 0, 0], [0, 0, 0], [4, 0, 0]]
  expect(stretchedRectangle(flat, 3, [4, 3, 0], plane)).toEqual([[0, 0, 0], [4, 0, 0], [0, 3, 0], [4, 3, 0]])
  const point: FourPoints = [[1, 1, 0], [1, 1, 0], [1, 1, 0], [1, 1, 0]]
  expect(stretchedRectangle(point, 3, [3, 2, 0], plane)).toEqual([[1, 1, 0], [3, 1, 0], [1, 2, 0], [3, 2, 0]])
})

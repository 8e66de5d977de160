import { expect, it } from 'vitest'
import { dot, type Vector3 } from '#shared/geometry/vectors.ts'
import { assistCenterlineFromSeeds, splineThroughControlPoints } from './assisted-line.ts'
import { framesOfLine, isSuperiorFirst } from './frame.ts'
import { insertPointAlongPolyline } from './insert-point.ts'
import { resamplePolyline } from './resample.ts'

const upright: readonly Vector3[] = [[0, 0, 0], [0, 0, 10], [0, 0, 20]]
const near = (points: readonly Vector3[]) => points.map((point) => point.map((part) => expect.closeTo(part, 6)))

it.each<[string, Vector3, number | undefined, (readonly Vector3[])?]>([
  ['below the line', [0, 0, -5], 0],
  ['beside its first point, and below it', [5, 0, -0.01], 0],
  ['above it', [0, 0, 25], 3],
  ['beside its first part', [3, 0, 5], 1],
  ['as near to both parts', [5, 0, 10], 1],
  ['on a point that is there', [0.5, 0, 10.5], undefined],
  ['too close to the end of a short line', [1, 0, 0.5], undefined, upright.slice(0, 2)],
  ['just far enough from it', [1, 0, 1.2], 1, upright.slice(0, 2)],
  ['wherever, to a single point', [0, 0, 0.1], 1, upright.slice(0, 1)],
])('takes a point %s', (_, point, index, line = upright) => {
  const changed = insertPointAlongPolyline(line, point)
  if (index === undefined) expect(changed).toBe(line)
  else expect(changed).toEqual(line.toSpliced(index, 0, point))
})

it('goes on from either end of any line, however its numbers are rounded', () => {
  let seed = 1
  const between = (low: number, high: number) => {
    seed = (seed * 48271) % 0x7fffffff
    return low + (high - low) * (seed / 0x7fffffff)
  }
  const misplaced = Array.from({ length: 5000 }).flatMap(() => {
    // It rises all the way through 0, and the next point lies higher still.
    const heights = Array.from({ length: Math.round(between(3, 6)) }, (_, index) => index * 12 - 20 + between(-3, 3))
    const line = heights.map((z): Vector3 => [between(-2, 2), 0, z])
    const next = line.pop()!
    const isRight = [line, line.toReversed()].every((each) => {
      const longer = insertPointAlongPolyline(each, next)
      return longer.length === line.length + 1 && longer.indexOf(next) === (each === line ? line.length : 0)
    })
    return isRight ? [] : [[...line, next]]
  })
  expect(misplaced).toEqual([])
})

it('follows the aorta from the heart over its arch to the legs, and back', () => {
  const aorta: readonly Vector3[] = [[0, -30, 137], [0, -30, 195], [0, 0, 230], [0, 30, 195], [0, 30, 123], [0, 30, 55], [0, 30, 3]]
  for (const clicks of [aorta, aorta.toReversed()]) expect(clicks.reduce(insertPointAlongPolyline, [])).toEqual(clicks)
})

it('puts the top of a bend between its ends', () => {
  const [front, top, back]: readonly Vector3[] = [[0, -30, 0], [0, 2, 60], [0, 30, 0]]
  expect([front!, back!, top!].reduce<readonly Vector3[]>(insertPointAlongPolyline, [])).toEqual([front, top, back])
})

it.each<[string, readonly Vector3[], readonly Vector3[]]>([
  ['to the end of the line', [[0, 0, 0], [0, 0, 3]], [[0, 0, 0], [0, 0, 1], [0, 0, 2], [0, 0, 3]]],
  ['without an end that is hardly further', [[0, 0, 0], [0, 0, 2.2]], [[0, 0, 0], [0, 0, 1], [0, 0, 2]]],
  ['across a corner', [[0, 0, 0], [1.5, 0, 0], [1.5, 1.5, 0]], [[0, 0, 0], [1, 0, 0], [1.5, 0.5, 0], [1.5, 1.5, 0]]],
  ['over points that lie on each other', [[0, 0, 0], [0, 0, 0], [0, 0, 1]], [[0, 0, 0], [0, 0, 1]]],
  ['nowhere without a length', [[1, 1, 1], [1, 1, 1]], [[1, 1, 1]]],
])('walks in steps of 1 mm %s', (_, line, steps) => expect(resamplePolyline(line, 1)).toEqual(near(steps)))

it('proposes a smooth line through the points, and one to begin with where there are none', () => {
  const grid = {
    columns: 101, rows: 51, slices: 301, origin: [0, 0, -300], spacing: [1, 1, 1], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]],
  } as const
  const bent: readonly Vector3[] = [[0, 0, 0], [10, 0, 10], [0, 0, 20]]
  const smooth = assistCenterlineFromSeeds(bent, grid)
  expect(smooth).toHaveLength(11)
  expect([smooth[0], smooth[5], smooth[10]]).toEqual(near(bent))
  expect(splineThroughControlPoints(smooth)).toHaveLength(51)
  const often = Array.from({ length: 9 }).reduce<readonly Vector3[]>((line) => assistCenterlineFromSeeds(line, grid), bent)
  expect(often).toHaveLength(251)
  expect(assistCenterlineFromSeeds([[0, 0, 0], [0, 0, 10]], grid).map(([, , z]) => z)).toEqual([0, 3, 6, 9, 10])
  const starter: readonly Vector3[] = [[50, 25, -255], [50, 25, -185.7], [50, 25, -116.4], [50, 25, -45]]
  expect(assistCenterlineFromSeeds([[1, 2, 3]], grid)).toEqual(near(starter))
})

it('sees a line between head and feet from the same sides, whichever end came first', () => {
  const downwards = upright.toReversed()
  expect([isSuperiorFirst(upright), isSuperiorFirst(downwards)]).toEqual([false, true])
  // The first line falls by just a quarter of its length, the second one by a little less.
  expect([isSuperiorFirst([[0, 0, 1], [Math.sqrt(15), 0, 0]]), isSuperiorFirst([[0, 0, 1], [4, 0, 0]])]).toEqual([true, false])
  for (const line of [upright, downwards]) {
    const { tangent, lateral, posterior } = framesOfLine(line, isSuperiorFirst(line))[1]!
    expect([tangent, lateral, posterior]).toEqual(near([[0, 0, 1], [-1, 0, 0], [0, 1, 0]]))
  }
  const { lateral, posterior } = framesOfLine([[0, 0, 0], [1, 0, 0]], false)[0]!
  expect([lateral, posterior]).toEqual(near([[0, -1, 0], [0, 0, 1]]))
})

it.each<[string, (way: number) => Vector3]>([
  ['to the back, seen from the side', (way) => [0, Math.cos(way), Math.sin(way)]],
  ['over the top, seen from the front', (way) => [-Math.cos(way), 0, Math.sin(way)]],
  ['around the front, seen from above', (way) => [-Math.cos(way), -Math.sin(way), 0]],
])('keeps what lies beside a line on its side: an arch %s', (_, onArch) => {
  const line = resamplePolyline(Array.from({ length: 60 }, (__, step) => onArch((step * Math.PI) / 59)), 0.05)
  const frames = framesOfLine(line, false)
  const turns = frames.slice(1).map(({ lateral }, index) => dot(lateral, frames[index]!.lateral))
  expect(Math.min(...turns)).toBeGreaterThan(0.99)
})

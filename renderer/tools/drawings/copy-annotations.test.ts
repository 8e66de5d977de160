import { expect, it } from 'vitest'
import { copyAnnotations } from './copy-annotations.ts'

it('copies what annotations hold, without ties to the original', () => {
  const points = [[1, 2, 3]]
  const mask = Uint8Array.of(1, 0)
  const original = { data: { points, again: points, mask, label: '', cachedStats: { area: null } }, compute: () => 1, list: [1, () => 2] }
  const copy = copyAnnotations(original)
  expect(copy).toStrictEqual({ data: { points, again: points, mask, label: '', cachedStats: { area: null } }, list: [1, undefined] })
  expect(copy.data.again).toBe(copy.data.points)
  points[0]![0] = 9
  mask[0] = 9
  expect([copy.data.points[0]![0], copy.data.mask[0]]).toEqual([1, 1])
})

it('copies what refers to itself', () => {
  const parent: { self?: unknown } = {}
  parent.self = parent
  const copy = copyAnnotations(parent)
  expect(copy).not.toBe(parent)
  expect(copy.self).toBe(copy)
})

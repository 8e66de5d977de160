import { expect, it } from 'vitest'
import type { Vector3 } from '#shared/instance-record.ts'
import { addPoint, beginCurve, curve, endMove, generateCpr, movePoint, setPosition } from './centerline.ts'

it('keeps the strips when a point is dragged across the other one', () => {
  const grid = { columns: 4, rows: 4, slices: 40, origin: [0, 0, 0], spacing: [1, 1, 1], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]] } as const
  beginCurve({ grid, slices: Array.from({ length: 40 }, () => new Float32Array(16)), isInverted: false })
  for (const point of [[1, 1, 10], [1, 1, 30]] satisfies Vector3[]) addPoint(point)
  generateCpr()
  setPosition(5)
  for (const z of [20, 10, 2]) movePoint(1, [1, 1, z])
  endMove()
  const { bundle, position } = curve.getState()
  expect([bundle?.polyline.length, position]).toEqual([9, 5])
})

import { expect, it } from 'vitest'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { addPoint, beginCurve, curve, endMove, generateCpr, movePoint, setPosition } from './centerline.ts'

function beginVolume(volumeId: string, slices: number): void {
  const grid = { columns: 4, rows: 4, slices, origin: [0, 0, 0], spacing: [1, 1, 1], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]] } as const
  beginCurve({ volumeId, grid, slices: Array.from({ length: slices }, () => new Float32Array(16).fill(slices)), isInverted: false })
}

it('keeps the strips when a point is dragged across the other one', () => {
  beginVolume('dragged', 40)
  for (const point of [[1, 1, 10], [1, 1, 30]] satisfies Vector3[]) addPoint(point)
  generateCpr()
  setPosition(5)
  for (const z of [20, 10, 2]) movePoint(1, [1, 1, z])
  endMove()
  const { bundle, position } = curve.getState()
  expect([bundle?.polyline.length, position]).toEqual([9, 5])
})

it('keeps the line when more images of its series are found, and straightens them too', () => {
  beginVolume('growing', 20)
  for (const point of [[1, 1, 5], [1, 1, 15]] satisfies Vector3[]) addPoint(point)
  generateCpr()
  const { line, bundle: before } = curve.getState()
  beginVolume('growing', 40)
  const { bundle, undo } = curve.getState()
  expect([curve.getState().line, bundle?.polyline, undo.length]).toEqual([line, before?.polyline, 2])
  expect(bundle).not.toEqual(before)
  beginVolume('another', 40)
  expect(curve.getState()).toMatchObject({ line: [], bundle: null, undo: [] })
})

import { beforeEach, expect, it } from 'vitest'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { StripPoint } from '../reformat/layout.ts'
import { addPoint, beginCurve, clearCenterline, curve, deletePoint, endMove, generateCpr, movePoint, redoLine, setPosition, undoLine } from './centerline.ts'
import { addEnd, lengths, redoInCurvedMpr, undoInCurvedMpr } from './lengths.ts'
import { setMode } from './view-settings.ts'

function beginVolume(slices: number, lean?: Vector3): void {
  const grid = { columns: 4, rows: 4, slices, origin: [0, 0, 0], spacing: [1, 1, 1], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]], lean } as const
  beginCurve({ grid, slices: Array.from({ length: slices }, () => new Float32Array(16).fill(slices)), isInverted: false })
}

beforeEach(() => curve.setState(curve.getInitialState(), true))

it('keeps the strips when a point is dragged across the other one', () => {
  beginVolume(40)
  for (const point of [[1, 1, 10], [1, 1, 30]] satisfies Vector3[]) addPoint(point)
  generateCpr()
  setPosition(5)
  for (const z of [20, 10, 2]) movePoint(1, [1, 1, z])
  endMove()
  const { bundle, position } = curve.getState()
  expect([bundle?.polyline.length, position]).toEqual([9, 5])
})

it('stays at the place that the user went to, whatever happens to the line, unless that leads elsewhere', () => {
  beginVolume(80)
  for (const z of [10, 25, 40, 70]) addPoint([1, 1, z])
  generateCpr()
  const height = () => curve.getState().bundle?.polyline[curve.getState().position]?.[2]
  const goTo = (z: number) => setPosition(curve.getState().bundle!.polyline.findIndex((point) => point[2] === z))
  const after = (...acts: readonly (() => void)[]) => {
    for (const act of acts) act()
    return height()
  }
  expect(height()).toBe(40)
  goTo(60)
  expect(after(() => deletePoint(1), generateCpr)).toBe(60)
  expect(after(undoLine)).toBe(60)
  // The line grows before the place, first at its end and then in between.
  expect(after(() => movePoint(0, [1, 1, 0]), endMove)).toBe(60)
  expect(after(() => movePoint(1, [1, 31, 25]), () => movePoint(1, [31, 1, 25]), endMove)).toBeCloseTo(60, -0.3)
  undoLine()
  goTo(30)
  expect([after(undoLine), after(redoLine)]).toEqual([30, 30])
  clearCenterline()
  for (const z of [60, 70, 78]) addPoint([1, 1, z])
  expect(after(generateCpr)).toBe(69)
})

it('keeps the line when more images of its series are found, and straightens them too', () => {
  beginVolume(20)
  for (const point of [[1, 1, 5], [1, 1, 15]] satisfies Vector3[]) addPoint(point)
  generateCpr()
  const { line, bundle: before } = curve.getState()
  beginVolume(40)
  const { bundle, undo } = curve.getState()
  expect([curve.getState().line, bundle?.polyline, undo.length]).toEqual([line, before?.polyline, 2])
  expect(bundle).not.toEqual(before)
})

it('keeps the line in the anatomy when the tilt correction is switched, also where undo brings it back', () => {
  beginVolume(41, [0, 0.1, 0])
  for (const point of [[1, 1, 0], [1, 1, 20], [1, 1, 40]] satisfies Vector3[]) addPoint(point)
  generateCpr()
  const { bundle: before } = curve.getState()
  deletePoint(1)
  beginVolume(41)
  // The lowest slice was taken 2 mm in front of the place that the leaning volume has for it, and the highest behind.
  expect(curve.getState().line).toEqual([[1, -1, 0], [1, 3, 40]])
  undoLine()
  const { line, bundle } = curve.getState()
  expect([line, bundle?.polyline]).toEqual([[[1, -1, 0], [1, 1, 20], [1, 3, 40]], before?.polyline])
  beginVolume(41, [0, 0.1, 0])
  expect(curve.getState().line).toEqual([[1, 1, 0], [1, 1, 20], [1, 1, 40]])
})

it('takes back what was measured and not the line under it, until the user ends measuring', () => {
  beginVolume(40)
  for (const point of [[1, 1, 10], [1, 1, 30]] satisfies Vector3[]) addPoint(point)
  generateCpr()
  setMode('measure', true)
  const [a, b, c] = [1, 2, 3].map((at) => ({ across: at, along: at })) as [StripPoint, StripPoint, StripPoint]
  for (const point of [a, b]) addEnd('coronal', point)
  undoInCurvedMpr()
  addEnd('coronal', c)
  expect(lengths.getState().ends).toEqual({ coronal: [a, c] })
  for (let press = 0; press < 3; press++) undoInCurvedMpr()
  expect([lengths.getState().ends, curve.getState().line.length]).toEqual([{}, 2])
  redoInCurvedMpr()
  expect(lengths.getState().ends).toEqual({ coronal: [a] })
  setMode('scrub', true)
  undoInCurvedMpr()
  expect([lengths.getState().ends, curve.getState().line.length]).toEqual([{}, 1])
})

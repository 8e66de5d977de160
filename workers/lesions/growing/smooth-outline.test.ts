import { expect, test } from 'vitest'
import { areaOf, cellsOf, regionOf, type Region } from '../region.ts'
import { smoothAll } from './smooth-outline.ts'

const drawn = (size: number, isInside: (x: number, y: number) => boolean): Region =>
  regionOf({
    x: 30, y: 40, width: size, height: size, resolution: 1,
    inside: Uint8Array.from({ length: size * size }, (_, at) => (isInside(at % size, Math.floor(at / size)) ? 1 : 0)),
  })!

const corners = (region: Region) => {
  const { width, inside, resolution } = cellsOf(region)
  const rows = Array.from({ length: inside.length / width }, (_, row) => inside.subarray(row * width, (row + 1) * width).indexOf(1))
  return Math.max(...rows.slice(1).map((first, row) => Math.abs(first - rows[row]!))) / resolution
}

const CIRCLE = drawn(24, (x, y) => Math.hypot(x - 12, y - 12) <= 10)

test.each([
  ['a circle', CIRCLE],
  ['with a notch', drawn(24, (x, y) => Math.hypot(x - 12, y - 12) <= 10 && (x < 14 || Math.abs(y - 12) > 1))],
  ['a thin line', drawn(24, (x, y) => x === y || x === y + 1)],
])('%s keeps its area however often it is smoothed, and ends as smooth as it gets', (_, region) => {
  let smoothest = region
  let presses = 0
  for (let [next] = smoothAll([region]); next && presses < 50; [next] = smoothAll([next])) {
    smoothest = next
    presses++
  }
  expect(presses).toBeGreaterThan(0)
  expect(presses).toBeLessThan(50)
  expect(Math.abs(areaOf(smoothest) / areaOf(region) - 1)).toBeLessThan(0.05)
})

test('steps along the pixels are gone, and the middle stays', () => {
  const [smoothed] = smoothAll([CIRCLE])
  const { x, width, resolution } = cellsOf(smoothed!)
  expect((x + width / 2) / resolution).toBeCloseTo(42.5, 0.5)
  expect(corners(smoothed!)).toBeLessThan(corners(CIRCLE))
})

/*
 * Checks that smoothing an outline again and again comes to an end, and that area, position and
 * contact with the image border survive it. Shapes are drawn from a condition on x and y within a
 * small square that is then placed on the image. One call smooths once and gives undefined when
 * the outline counts as smooth.
 */
import { expect, test } from 'vitest'
import { areaOf, cellsOf, regionOf, type Region } from '../region.ts'
import { smoothAll } from './smooth-outline.ts'

const IMAGE = { rows: 70, columns: 60 }

const drawn = (size: number, isInside: (x: number, y: number) => boolean, [x, y]: readonly [number, number] = [30, 40]): Region =>
  regionOf({
    x, y, width: size, height: size, resolution: 1,
    inside: Uint8Array.from({ length: size * size }, (_, at) => (isInside(at % size, Math.floor(at / size)) ? 1 : 0)),
  })!

/**
 * The largest jump of the left edge between neighbouring rows, in pixels, so that regions with
 * finer cells can be compared. CIRCLE gives 4: its top row is a single pixel, and the next one
 * begins four pixels further left.
 */
const corners = (region: Region) => {
  const { width, inside, resolution } = cellsOf(region)
  const rows = Array.from({ length: inside.length / width }, (_, row) => inside.subarray(row * width, (row + 1) * width).indexOf(1))
  return Math.max(...rows.slice(1).map((first, row) => Math.abs(first - rows[row]!))) / resolution
}

const isInCircle = (x: number, y: number) => Math.hypot(x - 12, y - 12) <= 10
const CIRCLE = drawn(24, isInCircle)
const smoother = (region: Region) => smoothAll([{ region, image: IMAGE }])[0]
/** The left, upper, right and lower end of a region, in pixels. */
const ends = ({ x, y, width, height, resolution = 1 }: Region) => [x, y, x + width, y + height].map((end) => end / resolution)

/** Half a circle at each border of the image, and a quarter in each corner. */
const AT_BORDERS = ([[0, 0], [30, 0], [60, 0], [0, 35], [60, 35], [0, 70], [30, 70], [60, 70]] as const).map(([column, row]) => {
  const [left, top] = [column - 12, row - 12]
  const isOnImage = (x: number, y: number) => left + x >= 0 && top + y >= 0 && left + x < IMAGE.columns && top + y < IMAGE.rows
  return [`a circle that the image cuts off at ${column}, ${row}`, drawn(24, (x, y) => isInCircle(x, y) && isOnImage(x, y), [left, top])] as const
})

test.each<readonly [string, Region]>([
  ['a circle', CIRCLE],
  ['with a notch', drawn(24, (x, y) => Math.hypot(x - 12, y - 12) <= 10 && (x < 14 || Math.abs(y - 12) > 1))],
  ['a thin line', drawn(24, (x, y) => x === y || x === y + 1)],
  ...AT_BORDERS,
])('%s keeps its area however often it is smoothed, and ends as smooth as it gets', (_, region) => {
  let smoothest = region
  let presses = 0
  // The limit keeps a shape that never settles from looping forever; the count then reaches 50 and
  // the test fails.
  for (let next = smoother(region); next && presses < 50; next = smoother(next)) {
    smoothest = next
    presses++
  }
  expect(presses).toBeGreaterThan(0)
  expect(presses).toBeLessThan(50)
  // Compared with the first region, not the previous one, so small changes that add up over the
  // presses are noticed.
  expect(Math.abs(areaOf(smoothest) / areaOf(region) - 1)).toBeLessThan(0.05)
})

test('steps along the pixels are gone, and the middle stays', () => {
  const smoothed = smoother(CIRCLE)
  const { x, width, resolution } = cellsOf(smoothed!)
  // CIRCLE covers columns 32 to 52, so its middle is 32 + 21 / 2 = 42.5. The tolerance is about
  // 0.16 pixels.
  expect((x + width / 2) / resolution).toBeCloseTo(42.5, 0.5)
  expect(corners(smoothed!)).toBeLessThan(corners(CIRCLE))
})

test.each(AT_BORDERS)('%s: once smooth, it neither leaves the image nor draws back from its border', (_, region) => {
  const [before, after] = [ends(region), ends(smoother(region)!)]
  const borders = [0, 0, IMAGE.columns, IMAGE.rows]
  // Both lists run left, upper, right, lower. Equality is exact: an end on the border must stay on
  // it, and no other end may arrive there.
  expect(after.map((end, side) => end === borders[side])).toEqual(before.map((end, side) => end === borders[side]))
  after.forEach((end, side) => expect(Math.abs(end - before[side]!)).toBeLessThan(1))
})

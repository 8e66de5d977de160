import { expect, it } from 'vitest'
import { computeMrIntensityRange, computeMrMipWindow } from './mr-range.ts'

/** Air around 20, tissue from 200 to 1000, and a few voxels that are far brighter. */
const head = Float32Array.from({ length: 100_000 }, (_, at) => (at % 2 === 0 ? 10 + (at % 20) : at % 1001 === 0 ? 4000 : 200 + (at % 800)))

it('finds where the noise ends and where the useful signal does', () => {
  const { floor, high, colorHigh } = computeMrIntensityRange(head)!
  expect(floor).toBeGreaterThan(28)
  expect(floor).toBeLessThan(200)
  expect(high).toBeGreaterThan(950)
  expect(high).toBeLessThan(1010)
  expect(colorHigh).toBeGreaterThan(900)
  expect(colorHigh).toBeLessThanOrEqual(high)
})

it('measures only the brightest of all where vessels count', () => {
  const { floor, high } = computeMrIntensityRange(head, true)!
  expect(floor).toBeGreaterThan(850)
  expect(high).toBeGreaterThan(floor)
})

it.each([['nothing', []], ['one value', [5, 5, 5]], ['no numbers', [Number.NaN, Infinity]]])('has no range for %s', (_, values) => {
  expect(computeMrIntensityRange(Float32Array.from(values))).toBeUndefined()
})

it('sets black and white by what is seen along the lines, not by all that lies in them', () => {
  const values = new Float32Array(20 * 20 * 20)
  for (let line = 0; line < 400; line++) values[Math.floor(line / 20) * 400 + (line % 20)] = 100 + line
  const { mipLo, mipHi } = computeMrMipWindow(values, [20, 20, 20])!
  expect(mipHi).toBeGreaterThan(490)
  expect(mipLo).toBeGreaterThan(100)
  expect(mipLo).toBeLessThan(300)
})

/*
 * Pins the opacity and colour points that the bone and MR builders compute from a threshold or a
 * measured range. Bone is checked by exact points, by a sweep that opacity never falls, and by its
 * starting and highest thresholds. The MR cases flatten each result into plain numbers and compare
 * it with a row written as text.
 */
import { expect, it } from 'vitest'
import type { Colouring } from '../../../workers/volume3d/messages.ts'
import { buildBoneVrPreset, mostBoneThreshold, MPR_3D_BONE_THRESHOLD_MIN_HU, startingBoneThreshold } from './bone-colouring.ts'
import { buildMrMipPreset, buildMrSurfacePreset, buildMrVesselPreset, startingMrTuning } from './mr-colourings.ts'

/**
 * Rounds to three decimals, since divisions in the builders give values such as 984.70588, which
 * the rows hold as 984.706.
 */
const rounded = (points: readonly (readonly number[])[]) => points.flat().map((value) => Number(value.toFixed(3)))
const numbers = (text: string) => text.split(' ').map(Number)
/**
 * Only opacity and colours are compared; a change to `light` or `steepness` does not show up here.
 */
const pointsOf = ({ opacity, colours }: Colouring) => [rounded(opacity), rounded(colours)]

it('shows bone from the threshold on', () => {
  expect(buildBoneVrPreset(200).opacity).toEqual([
    [-3024, 0], [-200, 0], [160, 0], [200, 0.08], [240, 0.35], [300, 0.65], [400, 0.9], [520, 1], [1200, 1], [3071, 1],
  ])
  // Halves round up: 212.5 - 40 + 0.5 is floored to 173, and 212.5 itself becomes 213.
  expect(buildBoneVrPreset(212.5).opacity.slice(2, 6).map(([value]) => value)).toEqual([173, 213, 253, 313])
})

it('never makes denser tissue clearer, wherever the threshold stands', () => {
  // Goes far beyond 1000, because greys allow higher thresholds. From above 270 on, the fixed
  // dense points begin to be pushed upwards.
  for (let threshold = MPR_3D_BONE_THRESHOLD_MIN_HU; threshold <= 4095; threshold += 5) {
    const { opacity } = buildBoneVrPreset(threshold)
    for (const [index, [value, share]] of opacity.entries()) {
      // The first point is compared with itself.
      const [before, shareBefore] = opacity[Math.max(0, index - 1)]!
      expect(value).toBeGreaterThanOrEqual(before)
      expect(share).toBeGreaterThanOrEqual(shareBefore)
    }
  }
})

// With greys up to 3198, the start is 1000 + 200, and the maximum is rounded up to the next
// multiple of 5. A highest value of 255 lies below 1400, so the Hounsfield defaults apply.
it.each([
  ['Hounsfield units', { isHounsfield: true, highest: 3071 }, 200, 1000],
  ['greys from 0 on', { isHounsfield: false, highest: 3198 }, 1200, 3200],
  ['a few greys', { isHounsfield: false, highest: 255 }, 200, 1000],
])('looks for bone in %s', (_, greys, start, most) => {
  expect([startingBoneThreshold(greys), mostBoneThreshold(greys)]).toEqual([start, most])
})

/**
 * Without `mipLo` and `mipHi`, the brightest points start at the vessel threshold: intensity 50
 * gives 0.46 of the span, so 460.
 */
const range = { floor: 0, high: 1000, colorHigh: 800 }
const head = startingMrTuning(false)
/**
 * The angio defaults start at the `mip` intensity of 35; 100 puts the vessel threshold at 920.
 */
const vessels = { ...startingMrTuning(true), intensity: 100 }
const skin = '-1000 0.25 0.1 0.05 0 0.25 0.1 0.05 64 0.55 0.33 0.2 280 0.8 0.62 0.45 560 0.93 0.86 0.78 800 1 1 1 11000 1 1 1'
const silver = '-80 0 0 0 920 0.137 0.137 0.13 960 0.342 0.342 0.332 1020 0.74 0.74 0.74 1120 0.902 0.902 0.902 11120 0.902 0.902 0.902'
const red = '-80 0 0 0 920 0.116 0.025 0.021 960 0.291 0.062 0.051 1020 0.629 0.133 0.111 1120 0.767 0.162 0.135 11120 0.767 0.162 0.135'

it.each([
  ['a head', buildMrSurfacePreset(range, head), '-1000 0 30 0 78 0.4 190 1 11000 1', skin],
  ['a haze', buildMrSurfacePreset(range, { ...head, appearance: 'cloud' }), '-1000 0 30 0 78 0.035 190 0.08 11000 0.12', '-1000 0.08 0.08 0.08 0 0.08 0.08 0.08 800 1 1 1 11000 1 1 1'],
  ['silver vessels', buildMrVesselPreset(range, vessels), '-80 0 920 0 960 0.35 1020 0.88 1120 1 11120 1', silver],
  ['red vessels', buildMrVesselPreset(range, { ...vessels, vesselColor: 'red' }), '-80 0 920 0 960 0.35 1020 0.88 1120 1 11120 1', red],
  [
    'the brightest points', buildMrMipPreset({ ...range, mipLo: 100, mipHi: 900 }, { intensity: 35, brightness: 50 }),
    '-784.706 0 99.115 0 100 1 1869.412 1', '-784.706 0 0 0 100 0 0 0 984.706 1 1 1 1869.412 1 1 1',
  ],
  [
    'the brightest points of a volume that was not measured', buildMrMipPreset(range, { intensity: 50, brightness: 68 }),
    '-540 0 460 0 514 0.55 568 1 11000 1', '-540 0 0 0 460 0 0 0 919 0.139 0.139 0.139 1000 0.578 0.578 0.578 11000 0.578 0.578 0.578',
  ],
])('shows %s', (_, colouring, opacity, colours) => {
  expect(pointsOf(colouring)).toEqual([numbers(opacity), numbers(colours)])
})

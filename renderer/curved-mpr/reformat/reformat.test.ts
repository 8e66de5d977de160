import { expect, it } from 'vitest'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { CprImage } from './cpr-image.ts'
import { computeCprViewportLayout, cprRowAspect, cprWheelStep, lengthInStrip, placeOfStripPoint, stripPointAt } from './layout.ts'
import { greysFor, rasterizeCprRegion } from './raster.ts'
import { OUTSIDE, sampleVolumeTrilinear } from './sample-volume.ts'
import { sidesOf } from './sides.ts'
import { generateCprBundle, sampleCprCrossSection } from './straighten.ts'

/** The value of each voxel tells where it is: column + 100 x row + 10000 x slice. */
const SIDE = 40
const volume = {
  isInverted: false,
  slices: Array.from({ length: SIDE }, (_, slice) => Float32Array.from({ length: SIDE * SIDE }, (__, at) => (at % SIDE) + 100 * Math.floor(at / SIDE) + 10_000 * slice)),
  grid: { columns: SIDE, rows: SIDE, slices: SIDE, origin: [0, 0, 0], spacing: [1, 1, 1], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]] },
} as const

it.each<[string, Vector3, number]>([
  ['in a voxel', [3, 4, 5], 50_403],
  ['between eight of them', [3.5, 4.5, 5.5], 55_453.5],
  ['half a voxel beyond the outermost', [-0.5, 39.5, 39.5], 393_900],
  ['further out', [-0.51, 0, 0], OUTSIDE],
])('reads the value %s', (_, start, value) => {
  const values = new Float32Array(1)
  sampleVolumeTrilinear(volume, { start, step: [1, 0, 0], count: 1 }, values, 0)
  expect(values[0]).toEqual(Number.isNaN(value) ? NaN : expect.closeTo(value, 1))
})

const valueIn = ({ data, width }: CprImage, column: number, row: number) => data[column + row * width]!

it('samples strips from the head down and across the line, however it was drawn', () => {
  const line: readonly Vector3[] = [[20, 15, 5], [20, 15, 35]]
  for (const drawn of [line, line.toReversed()]) {
    const { coronal, sagittal, polyline } = generateCprBundle(volume, drawn)!
    expect([coronal.width, coronal.height, sagittal.width, polyline.length]).toEqual([351, 31, 301, 31])
    expect([valueIn(coronal, 175, 0), valueIn(coronal, 175, 30)]).toEqual([351_520, 51_520])
    // These samples lie 10 columns of 0.4 mm beside the line: towards the patient's right, and towards the back.
    expect([valueIn(coronal, 185, 0), valueIn(sagittal, 160, 0)]).toEqual([expect.closeTo(351_516, 0), expect.closeTo(351_920, 0)])
  }
  expect(generateCprBundle(volume, [[1, 1, 1], [1, 1, 1]])).toBeNull()
})

it('is as long as the line is in the patient where the gantry was tilted, and leads through what was pointed at', () => {
  const tilted = { ...volume, grid: { ...volume.grid, lean: [0, 0.75, 0] } } as const
  const { coronal } = generateCprBundle(tilted, [[20, 15, 7], [20, 15, 31]])!
  // The line is 24 mm high and 18 mm deep.
  expect([coronal.height, coronal.spacingAlongMm]).toEqual([31, 1])
  expect([valueIn(coronal, 175, 0), valueIn(coronal, 175, 30)]).toEqual([expect.closeTo(311_520, 0), expect.closeTo(71_520, 0)])
})

it('is as large as ever while it is coarse', () => {
  const line: readonly Vector3[] = [[20, 15, 5], [20, 15, 35]]
  const [fine, coarse] = [generateCprBundle(volume, line)!.coronal, generateCprBundle(volume, line, 2)!.coronal]
  expect(coarse.data).toHaveLength(fine.data.length)
  expect(valueIn(coarse, 175, 30 - 3)).toBe(valueIn(fine, 175, 30 - 2))
})

function lettersAt(line: readonly Vector3[], position: number, view: 'coronal' | 'crossSection'): string {
  const { left, right, top, bottom } = sidesOf(view, generateCprBundle(volume, line)!, position)
  return [left, right, top, bottom].join(' ')
}

it.each<[string, readonly Vector3[], { readonly strip: string; readonly across: string }]>([
  ['up', [[20, 20, 5], [20, 20, 35]], { strip: 'R L S I', across: 'R L A P' }],
  ['down', [[20, 20, 35], [20, 20, 5]], { strip: 'R L S I', across: 'R L A P' }],
  ['down, with a step to the left', [[15, 20, 38], [15, 20, 18], [25, 20, 18], [25, 20, 2]], { strip: 'R L S I', across: 'R L A P' }],
  ['to the back', [[20, 5, 20], [20, 35, 20]], { strip: 'R L P A', across: 'R L S I' }],
  ['to the front', [[20, 35, 20], [20, 5, 20]], { strip: 'R L A P', across: 'R L S I' }],
  ['to the left', [[5, 20, 20], [35, 20, 20]], { strip: 'A P L R', across: 'A P S I' }],
])('has the patient’s sides where the reference views have them, along a line %s', (_, line, { strip, across }) => {
  expect([lettersAt(line, 15, 'coronal'), lettersAt(line, 15, 'crossSection')]).toEqual([strip, across])
})

it('shows both halves of a jaw from the same side', () => {
  const jaw: readonly Vector3[] = [[5, 35, 20], [5, 15, 20], [20, 5, 20], [35, 15, 20], [35, 35, 20]]
  expect([5, 35, 70].map((position) => lettersAt(jaw, position, 'crossSection'))).toEqual(['R L S I', 'A P S I', 'R L S I'])
})

it('does not mirror the cross-sections of a vessel that dips a little while it runs sideways', () => {
  const vessel: readonly Vector3[] = [[5, 20, 2], [5, 20, 20], [20, 20, 18], [35, 20, 20], [35, 20, 38]]
  expect([22, 28, 38, 44].map((position) => lettersAt(vessel, position, 'crossSection'))).toEqual(Array(4).fill('S I A P'))
})

it('names the ends of a strip after where the line ends, though it rises at the position', () => {
  const arch: readonly Vector3[] = [[20, 10, 20], [20, 15, 35], [20, 25, 35], [20, 25, 2]]
  for (const position of [5, 45]) expect(lettersAt(arch, position, 'coronal')).toBe('R L SA IP')
})

it('shows once what lies beside a corner, on either side of it', () => {
  const { sagittal } = generateCprBundle(volume, [[20, 20, 4], [20, 14, 20], [20, 20, 36]])!
  // These columns lie 8 mm in front of the line and behind it.
  for (const column of [130, 170]) {
    const heights = Array.from({ length: sagittal.height }, (_, row) => Math.floor(valueIn(sagittal, column, row) / 10_000))
    const steps = heights.slice(1).map((height, row) => heights[row]! - height)
    expect([Math.min(...steps) >= 0, Math.max(...steps) <= 3]).toEqual([true, true])
  }
})

it('takes the cross-section at the nearest point of the line', () => {
  const bundle = generateCprBundle(volume, [[20, 15, 5], [20, 15, 35]])!
  const middle = ({ data }: CprImage) => (data[95 * 192 + 95]! + data[96 * 192 + 96]!) / 2
  expect([2.5, 99].map((position) => Math.round(middle(sampleCprCrossSection(volume, bundle, position)) / 10_000))).toEqual([8, 35])
})

const strip = (superiorFirst: boolean): CprImage => ({
  width: 351, height: 400, spacingAcrossMm: 0.4, spacingAlongMm: 0.5, data: new Float32Array(351 * 400), superiorFirst,
})
const canvas = { width: 500, height: 400 }

it('fits a strip into its view, and follows the position once it is larger', () => {
  expect(computeCprViewportLayout(strip(true), canvas, 0, 1)).toMatchObject({
    scale: 0.8, scaleY: 1, x: expect.closeTo(109.6, 6), drawW: expect.closeTo(280.8, 6), rowsToDraw: 400, maxScrollRow: 0,
  })
  const zoomed = { scale: 1.6, scaleY: 2, startCol: 19, rowsToDraw: 200, maxScrollRow: 200 }
  expect(computeCprViewportLayout(strip(true), canvas, 250, 2)).toMatchObject({ ...zoomed, displayRow: 250, startRow: 150 })
  expect(computeCprViewportLayout(strip(false), canvas, 250, 2)).toMatchObject({ ...zoomed, displayRow: 149, startRow: 49 })
  expect(cprRowAspect({ ...strip(true), spacingAlongMm: 4 })).toBe(8)
  expect([cprWheelStep(600, false), cprWheelStep(100, false), cprWheelStep(600, true)]).toEqual([15, 5, 1])
})

it('knows a place of the strip again after it was zoomed and moved', () => {
  const image = strip(true)
  const [small, large] = [computeCprViewportLayout(image, canvas, 250, 1), computeCprViewportLayout(image, canvas, 200, 3)]
  const [from, to] = [stripPointAt(image, small, [250, 200]), stripPointAt(image, small, [250, 300])]
  expect(lengthInStrip(from, to)).toBeCloseTo(50)
  const [a, b] = [placeOfStripPoint(image, large, from), placeOfStripPoint(image, large, to)]
  expect(b[1] - a[1]).toBeCloseTo(300)
  expect(stripPointAt(image, large, a)).toEqual({ across: expect.closeTo(from.across), along: expect.closeTo(from.along) })
})

it('shows the window’s values from black to white, what lies outside the volume black, and mirrors the picture where it is told to', () => {
  const image: CprImage = { width: 5, height: 1, spacingAcrossMm: 1, spacingAlongMm: 1, data: Float32Array.of(-160, 0, 40, 240, OUTSIDE) }
  const layout = { scale: 1, scaleY: 1, startCol: 0, startRow: 0, x: 0, y: 0, drawW: 5, drawH: 1 }
  const greys = (sideways: boolean, isInverted = false) => {
    const { pixels } = rasterizeCprRegion(image, greysFor({ isInverted }, { center: 40, width: 400 }), layout, { width: 5, height: 1 }, { sideways, upright: false })
    return [...pixels].filter((_, at) => at % 4 === 0)
  }
  expect(greys(false)).toEqual([0, 102, 128, 255, 0])
  expect(greys(true)).toEqual([0, 255, 128, 102, 0])
  expect(greys(false, true)).toEqual([255, 153, 128, 0, 0])
})

/*
 * Checks the figures of a lesion against sums worked out by hand, from small made-up stacks and
 * rectangular outlines. The helpers build a stack and a drawing, and volume passes both to
 * sliceVolumeOf with filling in switched on unless told otherwise. Images are named by UID while
 * gaps, parts and rings use indices from 0, so '1.3' is slice 2. With the usual pixel spacing a
 * square(10) covers 100 mm², which makes the expected volumes easy to follow.
 */
import { expect, test } from 'vitest'
import { union } from '../../../workers/lesions/drawing/draw.ts'
import { FINE, type Region } from '../../../workers/lesions/region.ts'
import { bodyOf } from '../../../workers/lesions/body/body.ts'
import { partsOf } from '../../../workers/lesions/body/parts.ts'
import { ringsOf } from '../../../workers/lesions/body/rings.ts'
import { lesionDiameters } from '../body/lesion-extras.ts'
import { abcFiguresOf, isInPixels, sliceVolumeOf } from './lesion-figures.ts'
import { NOTHING_DRAWN, type LesionDrawing } from '../../lesions/index.ts'
import { outlinedSlices } from './outlined-slices.ts'
import { stackOf } from './stack.ts'

/**
 * UIDs count from 1 in the order given, whatever the positions are. A pixel is 1 mm high and 0.5
 * mm wide by default, so swapping the two spacings would show up in the lengths.
 */
const seriesAt = (positions: readonly number[], pixelSpacing: readonly [number, number] = [1, 0.5], isWhole = true) =>
  stackOf(positions.map((z, at) => ({
    filePath: `${at}`, hasPixelData: true, sopInstanceUID: `1.${at + 1}`, rows: 100, columns: 100, imagePositionPatient: [0, 0, z],
    imageOrientationPatient: [1, 0, 0, 0, 1, 0], pixelSpacing,
  })), isWhole)
const series = (spacing: number, pixelSpacing?: readonly [number, number]) => seriesAt(Array.from({ length: 12 }, (_, at) => at * spacing), pixelSpacing)

/**
 * One run of set pixels fills the whole rectangle, which is always 20 image pixels high. An
 * argument of 10 gives 200 pixels, or 100 mm² at the usual spacing.
 */
const square = (pixels: number): Region =>
  ({ x: 0, y: 0, width: pixels * FINE, height: 20 * FINE, resolution: FINE, runs: [pixels * 20 * FINE ** 2], startsWithOne: true })
const outlined = (regions: Record<string, Region>): LesionDrawing => ({ ...NOTHING_DRAWN, regions: new Map(Object.entries(regions)) })

const volume = (drawing: LesionDrawing, stack: ReturnType<typeof series>, interpolates = true) =>
  sliceVolumeOf({ drawing, interpolates }, stack)

test('the slices between two outlines are filled in evenly', () => {
  const drawing = outlined({ '1.7': square(20), '1.3': square(10), 'not in the stack': square(5) })
  // Slices 2 and 6 have 100 and 200 mm², and the three between them count with 125, 150 and 175.
  // That is 750 mm² times 2 mm, or 1.5 cm³. The outline on an unknown image is not counted.
  expect(volume(drawing, series(2))).toEqual({
    volumeCm3: 1.5, outlinedCount: 2, interpolatedCount: 3, ignoresGaps: false, largestGap: 8, gapWarning: true,
  })
  expect(volume(drawing, series(2), false)).toMatchObject({ volumeCm3: 0.6, interpolatedCount: 0 })
  expect(volume(outlined({ '1.3': square(5) }), series(3))).toMatchObject({ volumeCm3: 0.15, largestGap: 0, gapWarning: false })
  // Neighbouring slices leave nothing to draw between them, so even 5 mm, which is above the
  // warning limit, is no gap.
  expect(volume(outlined({ '1.3': square(5), '1.4': square(5) }), series(5))).toMatchObject({ largestGap: 0, gapWarning: false })
  expect(volume(NOTHING_DRAWN, series(2))).toBeUndefined()
})

test('a slice on which a lesion had grown, and was rubbed out, is not filled in again', () => {
  const grownOn = new Set(['1.3', '1.4', '1.5', '1.6'])
  const stack = series(2)
  // The user has added an outline above, where the lesion had not grown.
  const drawing = { ...outlined({ '1.3': square(10), '1.6': square(10), '1.8': square(10) }), grownOn }
  // Slices 3 and 4 lie between outlines but are in grownOn, so they stay empty. Slice 6 is not,
  // and is filled in: four slices of 100 mm² times 2 mm give 0.8 cm³.
  expect(volume(drawing, stack)).toMatchObject({ volumeCm3: 0.8, outlinedCount: 3, interpolatedCount: 1 })
  const slices = outlinedSlices(drawing, stack)
  // A part lists only its outlined slices, so slice 6 is not named although it joins 5 and 7.
  expect(partsOf(slices, () => {})!.map((part) => part.slices.map(({ slice }) => slice))).toEqual([[5, 7], [2]])
  expect(ringsOf(slices).map(({ slice }) => slice)).toEqual([2, 5, 6, 7])
  const { inside, size: [width, height] } = bodyOf(slices)!
  // The body starts at the first outlined slice, so index 0 here is slice 2, and the empty indices
  // 1 and 2 are slices 3 and 4.
  expect([0, 1, 2, 3, 4, 5].map((slice) => inside.subarray(slice * width * height, (slice + 1) * width * height).includes(1))).toEqual([true, false, false, true, true, true])
})

test('so are those between outlines that do not overlap, and those beside a stray piece', () => {
  const aside: Region = { ...square(10), x: 40 * FINE }
  // Only the areas enter the estimate, not where the outlines lie, so five slices of 100 mm²
  // count.
  expect(volume(outlined({ '1.3': square(10), '1.7': aside }), series(2))).toMatchObject({ volumeCm3: 1, interpolatedCount: 3 })
  const both = union([square(10), aside])!
  expect(volume(outlined({ '1.3': square(10), '1.7': both }), series(2))).toMatchObject({ volumeCm3: 1.5, interpolatedCount: 3 })
})

test('ABC/2 counts both marked slices, whichever was marked first', () => {
  const lines = { a: { image: '1.6', from: [10, 10], to: [50, 10] }, b: { image: '1.6', from: [30, 5], to: [30, 15] } } as const
  // Line a spans 40 columns of 0.5 mm and line b 10 rows of 1 mm. Slices 4 to 8 are five slices of
  // 2.5 mm, so the volume is 20 × 10 × 12.5 / 2 mm³.
  const figures = (first: string, last?: string) => abcFiguresOf({ ...NOTHING_DRAWN, lines, marks: { first, ...(last && { last }) } }, series(2.5))
  const whole = { aMm: 20, bMm: 10, sliceCount: 5, heightMm: 12.5, volumeCm3: 1.25 }
  expect([figures('1.5', '1.9'), figures('1.9', '1.5')]).toEqual([whole, whole])
  expect(figures('1.5', '1.5')).toMatchObject({ heightMm: 2.5 })
  expect(figures('1.5')).toEqual({ aMm: 20, bMm: 10 })
})

test('while images are still being found there is no volume, which would be a wrong one', () => {
  expect(volume(outlined({ '1.3': square(10) }), seriesAt([0, 2, 4, 6], undefined, false))).toBeUndefined()
})

test('without pixel spacing nothing is measured', () => {
  const stack = series(2, [0, 0])
  const drawing = outlined({ '1.3': square(10) })
  // A spacing of zero counts as none, but an empty drawing has nothing that could be in pixels.
  expect([isInPixels(drawing, stack), isInPixels(drawing, series(2)), isInPixels(NOTHING_DRAWN, stack)]).toEqual([true, false, false])
  expect(volume(drawing, stack)).toBeUndefined()
})

test('slices that lie unevenly, or are missing, count with the height that they stand for', () => {
  const lines = { a: { image: '1.6', from: [10, 10], to: [50, 10] }, b: { image: '1.6', from: [30, 5], to: [30, 15] } } as const
  // A head is often taken in thin slices below and in thick ones above.
  const head = [0, 4, 8, 12, 16, 20, 24, 31, 38, 45, 52, 59]
  const heightMm = (positions: readonly number[], first: number, last: number) =>
    abcFiguresOf({ ...NOTHING_DRAWN, lines, marks: { first: `1.${first}`, last: `1.${last}` } }, seriesAt(positions)).heightMm
  // Images 8 to 12 span 59 − 31 = 28 mm, plus half of 7 mm at each end. Image 7 lies where the
  // spacing changes and gets (4 + 7) / 2 mm.
  expect([heightMm(head, 8, 12), heightMm(head, 12, 8), heightMm(head, 2, 4), heightMm(head, 7, 7)]).toEqual([35, 35, 12, 5.5])
  expect(heightMm(head.toReversed(), 1, 5)).toBe(35)
  // Two slices are missing between 10 and 25. The marked ones span 25 mm, plus 2.5 mm at each end,
  // as if all six were there.
  expect(heightMm([0, 5, 10, 25, 30, 35], 2, 5)).toBe(30)
  // Distances that differ only by rounding count as even.
  expect(heightMm([0, 0.6, 1.3, 1.9, 2.5, 3.1, 3.8, 4.4, 5], 2, 5)).toBe(2.5)

  // The area grows from 100 to 200 mm² over 7 + 7 mm, and its ends reach 2 and 3.5 mm further.
  const drawing = outlined({ '1.7': square(10), '1.9': square(20) })
  expect(volume(drawing, seriesAt(head))!.volumeCm3).toBeCloseTo((100 * 2 + 150 * 14 + 200 * 3.5) / 1000)
  // Without the estimate, slice 6 counts with 5.5 mm and slice 8 with 7 mm. The gap is still
  // reported, as 38 − 24 mm.
  expect(volume(drawing, seriesAt(head), false)).toMatchObject({ volumeCm3: (100 * 5.5 + 200 * 7) / 1000, largestGap: 14, ignoresGaps: true })
  expect(lesionDiameters(drawing, seriesAt(head))!.heightMm).toBeCloseTo(19.5)
})

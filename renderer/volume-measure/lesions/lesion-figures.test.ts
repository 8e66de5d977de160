import { expect, test } from 'vitest'
import { FINE, type Region } from '../../../workers/lesions/region.ts'
import { abcFiguresOf, isInPixels, outlinedSlicesOf, sliceVolumeOf } from './lesion-figures.ts'
import { NOTHING_DRAWN, type LesionDrawing } from './lesion.ts'
import { stackOf } from './stack.ts'

const series = (spacing: number, pixelSpacing: readonly [number, number] | undefined = [1, 0.5]) =>
  stackOf(Array.from({ length: 12 }, (_, at) => ({
    filePath: `${at}`, hasPixelData: true, sopInstanceUID: `1.${at + 1}`, rows: 100, columns: 100, imagePositionPatient: [0, 0, at * spacing],
    imageOrientationPatient: [1, 0, 0, 0, 1, 0], ...(pixelSpacing && { pixelSpacing }),
  })))

const square = (pixels: number): Region =>
  ({ x: 0, y: 0, width: pixels * FINE, height: 20 * FINE, resolution: FINE, runs: [pixels * 20 * FINE ** 2], startsWithOne: true })
const outlined = (regions: Record<string, Region>): LesionDrawing => ({ ...NOTHING_DRAWN, regions: new Map(Object.entries(regions)) })

const volume = (drawing: LesionDrawing, stack: ReturnType<typeof series>, interpolates = true) =>
  sliceVolumeOf(outlinedSlicesOf(drawing, stack), stack.spacingMm, interpolates)

test('the slices between two outlines are filled in evenly', () => {
  const drawing = outlined({ '1.7': square(20), '1.3': square(10), 'not in the stack': square(5) })
  expect(volume(drawing, series(2))).toEqual({
    volumeCm3: 1.5, outlinedCount: 2, interpolatedCount: 3, largestGap: 8, gapWarning: true,
  })
  expect(volume(drawing, series(2), false)).toMatchObject({ volumeCm3: 0.6, interpolatedCount: 0 })
  expect(volume(outlined({ '1.3': square(5) }), series(3))).toMatchObject({ volumeCm3: 0.15, largestGap: 0, gapWarning: false })
  expect(volume(outlined({ '1.3': square(5), '1.4': square(5) }), series(5))).toMatchObject({ gapWarning: true })
  expect(volume(NOTHING_DRAWN, series(2))).toBeUndefined()
})

test('ABC/2 counts both marked slices, whichever was marked first', () => {
  const lines = { a: { image: '1.6', from: [10, 10], to: [50, 10] }, b: { image: '1.6', from: [30, 5], to: [30, 15] } } as const
  const figures = (first: string, last?: string) => abcFiguresOf({ ...NOTHING_DRAWN, lines, marks: { first, ...(last && { last }) } }, series(2.5))
  const whole = { aMm: 20, bMm: 10, sliceCount: 5, heightMm: 12.5, volumeCm3: 1.25 }
  expect([figures('1.5', '1.9'), figures('1.9', '1.5')]).toEqual([whole, whole])
  expect(figures('1.5', '1.5')).toMatchObject({ heightMm: 2.5 })
  expect(figures('1.5')).toEqual({ aMm: 20, bMm: 10 })
})

test('without pixel spacing nothing is measured', () => {
  const stack = series(2, [0, 0])
  const drawing = outlined({ '1.3': square(10) })
  expect([isInPixels(drawing, stack), isInPixels(drawing, series(2)), isInPixels(NOTHING_DRAWN, stack)]).toEqual([true, false, false])
  expect(volume(drawing, stack)).toBeUndefined()
})

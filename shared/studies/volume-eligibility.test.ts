import { expect, test } from 'vitest'
import { toRadians } from '../geometry/angles.ts'
import type { InstanceRecord } from '../images/instance-record.ts'
import { checkSeriesEligibility, mprEligibilityErrorI18n, type CheckedSeries } from './volume-eligibility.ts'
import { typicalSliceSpacingMm } from '../geometry/slices/slice-spacing.ts'

const AXIAL = [1, 0, 0, 0, 1, 0] as const

/** The orientation of axial images whose rows are turned by so many degrees. */
function turned(degrees: number): NonNullable<InstanceRecord['imageOrientationPatient']> {
  const [sine, cosine] = [Math.sin(toRadians(degrees)), Math.cos(toRadians(degrees))]
  return [cosine, sine, 0, -sine, cosine, 0]
}

const image = (z: number, changes: Partial<InstanceRecord> = {}): InstanceRecord => ({
  filePath: `${z}.dcm`, hasPixelData: true, rows: 512, columns: 512, imagePositionPatient: [0, 0, z], imageOrientationPatient: AXIAL, ...changes,
})
/** Slices 2.5 mm apart, of which the last ones are replaced by the given images. */
const stack = (count: number, ...last: InstanceRecord[]) => [
  ...Array.from({ length: count - last.length }, (_, index) => image(index * 2.5)),
  ...last,
]
const ct = (instances: InstanceRecord[], changes: Partial<CheckedSeries> = {}): CheckedSeries => ({ modality: 'CT', instances, ...changes })

test.each<[string, string | undefined, CheckedSeries]>([
  ['32 CT slices', undefined, ct(stack(32))],
  ['31 CT slices', 'too_few_slices', ct(stack(31))],
  ['24 MR slices, in small letters', undefined, ct(stack(24), { modality: 'mr' })],
  ['23 MR slices', 'too_few_slices', ct(stack(23), { modality: 'MR' })],
  ['an ultrasound', 'unsupported_modality', ct(stack(40), { modality: 'US' })],
  ['a report', 'unsupported_modality', ct([image(0, { kind: 'report' })], { kind: 'report' })],
  ['a scout of three images', 'localizer_series', ct(stack(3), { seriesDescription: 'Chest topo' })],
  ['a scout by its image type', 'localizer_series', ct(stack(40, image(97.5, { imageType: ['ORIGINAL', ' localizer'] })))],
  ['topography', undefined, ct(stack(40), { seriesDescription: 'TOPOGRAPHY 3MM' })],
  ['a slice without pixels', 'missing_pixel_data', ct(stack(40, image(97.5, { hasPixelData: false, numberOfFrames: 2 })))],
  ['a smaller slice', 'inconsistent_geometry', ct(stack(40, image(97.5, { columns: 400 })))],
  ['a slice of unknown size', undefined, ct(stack(40, image(97.5, { rows: undefined })))],
  ['slices turned by 5 degrees', 'inconsistent_geometry', ct(stack(40, image(97.5, { imageOrientationPatient: turned(5) })))],
  ['slices turned by half a degree', undefined, ct(stack(40, image(97.5, { imageOrientationPatient: turned(0.5) })))],
  ['one place for all', 'bad_spacing', ct(Array.from({ length: 40 }, () => image(7)))],
  ['two images at one place', 'duplicate_positions', ct(stack(40, image(95.04)))],
  ['a missing slice', 'irregular_spacing', ct(stack(40, image(100)))],
  ['a gap of 2.75 mm among 2.5', undefined, ct(stack(40, image(97.75)))],
  // Computed from such positions, this gap is a little more than a tenth wider than the others.
  ['a gap of 0.77 mm among 0.7', undefined, ct(Array.from({ length: 40 }, (_, index) => image(index * 0.7 + (index > 20 ? 0.07 : 0))))],
  ['a gap of 2.8 mm among 2.5', 'irregular_spacing', ct(stack(40, image(97.8)))],
  ['positions on a few images only', undefined, ct([...stack(10, image(30)), ...stack(30).map((each) => ({ ...each, imagePositionPatient: undefined }))])],
  ['one file of 120 frames', undefined, ct([image(0, { numberOfFrames: 120 })])],
])('a volume can be made of %s, or fails by %s', (_, code, series) => {
  const eligibility = checkSeriesEligibility(series)
  expect(eligibility.ok ? undefined : eligibility.code).toBe(code)
})

/** Slices whose positions were written with so many decimals. */
const written = (spacing: number, decimals: number, start = 0) =>
  Array.from({ length: 40 }, (_, index) => image(Number((start + index * spacing).toFixed(decimals))))
/** Slices 17 degrees from coronal. Three decimals make their row direction a little too short. */
const oblique = (decimals: number) =>
  Array.from({ length: 40 }, (_, index) => {
    const at = (part: number) => Number((index * 2 * part).toFixed(decimals))
    return image(0, { imagePositionPatient: [at(-0.2924), at(0.9563), 0], imageOrientationPatient: [0.956, 0.292, 0, 0, 0, -1] })
  })
/** Every second slice is turned by half a degree, and the patient lies far from the origin. */
const wavering = stack(40).map((each, index) => {
  const angle = toRadians((index % 2) / 2)
  return { ...each, imagePositionPatient: [0, 300, index * 2.5] as const, imageOrientationPatient: [1, 0, 0, 0, Math.cos(angle), Math.sin(angle)] as const }
})

test.each<[string, string | undefined, InstanceRecord[]]>([
  ['slices of 0.1 mm', undefined, written(0.1, 2, 0.05)],
  ['slices of 0.1 mm, one of them twice', 'duplicate_positions', written(0.1, 2).toSpliced(7, 1, image(0.8))],
  ['slices of 0.1 mm, one of them missing', 'irregular_spacing', written(0.1, 2).toSpliced(7, 1)],
  ['slices of 0.625 mm on one decimal', undefined, written(0.625, 1)],
  ['slices of 0.625 mm on one decimal, one of them missing', 'irregular_spacing', written(0.625, 1).toSpliced(7, 1)],
  ['gaps of 0.6 and 0.7 mm on two decimals', 'irregular_spacing', Array.from({ length: 40 }, (_, index) => image(0.01 + Math.floor(index * 6.5) / 10))],
  ['one position, rounded to two sides of a step', 'duplicate_positions', stack(40, image(95.054), image(95.046))],
  ['slices 0.02 mm apart on two sides of a step', 'irregular_spacing', stack(40, image(95.04), image(95.06))],
  ['oblique slices on three decimals', undefined, oblique(3)],
  ['oblique slices on one decimal', undefined, oblique(1)],
  ['directions that waver by half a degree', undefined, wavering],
])('%s: %s', (_, code, instances) => {
  const eligibility = checkSeriesEligibility(ct(instances))
  expect(eligibility.ok ? undefined : eligibility.code).toBe(code)
})

test.each([
  [104_857_600, ct(stack(200))],
  [52_428_800, ct(stack(200).map((each) => ({ ...each, bitsAllocated: 8 })))],
  [0, ct([image(0, { kind: 'video' })], { kind: 'video' })],
])('%i bytes are estimated', (bytes, series) => {
  expect(checkSeriesEligibility(series).estimatedBytes).toBe(bytes)
})

test('the text of a short series names the least number for its modality', () => {
  expect([mprEligibilityErrorI18n('MR'), mprEligibilityErrorI18n('CT'), mprEligibilityErrorI18n()]).toEqual([{ min: 24 }, { min: 32 }, { min: 32 }])
})

test('the usual spacing comes from the positions, else from the stated thickness', () => {
  const [a, b] = [image(0, { sliceThickness: 0 }), image(2, { sliceThickness: 5 })]
  expect([typicalSliceSpacingMm([a, b, image(4), image(9)]), typicalSliceSpacingMm([a, b]), typicalSliceSpacingMm([a])]).toEqual([2, 5, undefined])
})

/*
 * Checks how slice positions turn into a usual distance, a grade and warnings, and which series
 * may be measured at all. The helpers make axial images from single positions or from a list of
 * gaps, where n gaps give n + 1 images.
 */
import { expect, test } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { analyzeSliceSpacing, checkVolumeMeasureEligibility, gradeForSpacingMm } from './spacing-analysis.ts'

const image = (z: number | undefined, more: Partial<InstanceRecord> = {}): InstanceRecord => ({
  filePath: `${z}`, hasPixelData: true, modality: 'CT', rows: 8, columns: 8, imageOrientationPatient: [1, 0, 0, 0, 1, 0],
  ...(z !== undefined && { imagePositionPatient: [0, 0, z] as const }),
  ...more,
})
/** Makes slices with these gaps between them. */
const stack = (gaps: readonly number[], more?: Partial<InstanceRecord>) =>
  [0, ...gaps].map((_, index) => image(gaps.slice(0, index).reduce((sum, gap) => sum + gap, 0), more))

// The median gap is the usual one if the slices are not even. A gap of 3.1 is within 0.15 of three
// times 1 and means missing slices, while 1.5 is near no multiple. Gaps of zero are dropped before
// the median is taken.
test.each([
  ['even', [1, 1.08, 0.95], { spacingMm: 1, uneven: false, missingSlices: false }],
  ['one slice gone', [1, 1, 2, 1], { spacingMm: 1, uneven: false, missingSlices: true }],
  ['two slices gone, nearly', [1, 1, 3.1], { uneven: false, missingSlices: true }],
  ['uneven', [1, 1, 1.5], { uneven: true, missingSlices: false }],
  ['half and half', [1, 1, 2, 2], { spacingMm: 1.5, uneven: true }],
  ['rounded to one decimal', [0.6, 0.7, 0.6, 0.6], { spacingMm: expect.closeTo(0.625, 9), uneven: false, missingSlices: false }],
  ['repeated positions', [0, 2, 2], { spacingMm: 2, uneven: false, missingSlices: false }],
])('%s', (_, gaps, expected) => {
  expect(analyzeSliceSpacing(stack(gaps))).toMatchObject({ ok: true, ...expected })
})

// The order of the checks matters: a file with many frames is reported as shared even if it is the
// only image or has no position.
test.each([
  ['single_slice', [image(0)]],
  ['shared_file', [image(0, { numberOfFrames: 90 })]],
  ['shared_file', [image(undefined, { numberOfFrames: 90 }), image(undefined, { numberOfFrames: 90 })]],
  ['missing_ipp', [image(0), image(undefined)]],
  ['insufficient_geometry', [image(3), image(3)]],
])('%s', (reason, instances) => {
  expect(analyzeSliceSpacing(instances)).toEqual({ ok: false, reason })
})

test('one image that states its orientation is enough', () => {
  const slices = stack([2, 2, 2], { imageOrientationPatient: undefined })
  expect(analyzeSliceSpacing([...slices.slice(0, 3), image(6)])).toMatchObject({ ok: true, spacingMm: 2 })
})

test('tissue between thin slices is told of, rounding is not', () => {
  const hasGaps = (gap: number, sliceThickness: number) => analyzeSliceSpacing(stack([gap, gap], { sliceThickness }))
  // The tolerance is 5% of the thickness but at least 0.01 mm, so the limits are 1.05 mm and 0.11
  // mm.
  expect([hasGaps(1.04, 1), hasGaps(1.06, 1), hasGaps(0.108, 0.1)]).toMatchObject([{ hasGaps: false }, { hasGaps: true }, { hasGaps: false }])
})

test('the grade goes by the distance between slices', () => {
  expect([1.5, 1.51, 3, 3.01, NaN].map(gradeForSpacingMm)).toEqual(['good', 'estimate', 'estimate', 'rough', 'rough'])
})

test('few and uneven slices are enough to draw on; repeated ones are not', () => {
  const check = (instances: readonly InstanceRecord[]) => checkVolumeMeasureEligibility({ kind: undefined, modality: 'CT', seriesDescription: '', instances } as never)
  expect([check(stack([1, 1])), check(stack(Array.from({ length: 40 }, (_, index) => (index === 7 ? 1.5 : 1))))]).toMatchObject([{ ok: true }, { ok: true }])
  for (const length of [9, 40]) {
    // A zero gap puts two images at one position. Both lengths are tried because a series rejected
    // for having too few slices is searched for repeats separately.
    expect(check(stack(Array.from({ length }, (_, index) => (index === 7 ? 0 : 1))))).toMatchObject({ ok: false, code: 'duplicate_positions' })
  }
})

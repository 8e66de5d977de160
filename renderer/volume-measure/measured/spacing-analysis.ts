/** Finds out how far the slices of a series lie apart, and how exact a volume measured on them can be. */
import { checkSeriesEligibility, hasRepeatedSlices, type CheckedSeries, type SeriesEligibility } from '#shared/studies/volume-eligibility.ts'
import { detectGantryTilt } from '#shared/geometry/slices/gantry-tilt.ts'
import { median } from '#shared/geometry/median.ts'
import { SAME_POSITION_MM, SPACING_MARGIN_MM } from '#shared/geometry/slices/slice-limits.ts'
import { gapsBetween, isLikeUsualGap, positionsOf, spacingBeforeRounding } from '#shared/geometry/slices/slice-spacing.ts'
import { pickDisplayableInstances, sharesFile } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { remember } from '#shared/remember.ts'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'

export type SpacingGrade = VolumeResultRecord['spacingGrade']

export type SliceSpacing = {
  readonly ok: true
  /** The usual distance between neighbouring slices. */
  readonly spacingMm: number
  readonly uneven: boolean
  readonly missingSlices: boolean
  /** True if the slices are thinner than the distance between them, so that no image shows the tissue in between. */
  readonly hasGaps: boolean
  readonly gantryTilt: boolean
  readonly gantryTiltDeg: number
  readonly grade: SpacingGrade
  readonly thicknessMm: number | null
}

export type SliceSpacingAnalysis =
  | SliceSpacing
  | { readonly ok: false; readonly reason: 'shared_file' | 'single_slice' | 'missing_ipp' | 'insufficient_geometry' }

const GOOD_MM = 1.5
const ESTIMATE_MM = 3
/**
 * Slices count as missing if a gap is a multiple of the usual one. It may differ from the multiple by this share of the
 * usual gap.
 */
const MISSING_WITHIN = 0.15

/** Checks whether lesions can be measured on a series. Unlike a volume, this works with few slices and with uneven gaps. */
export function checkVolumeMeasureEligibility(series: CheckedSeries): SeriesEligibility {
  const result = checkSeriesEligibility(series)
  const { sliceCount, estimatedBytes } = result
  if (result.ok) return result
  const isFew = result.code === 'too_few_slices' && sliceCount >= 1
  // The check of the series ends early if it has few slices, so repeated positions are searched for here. A lesion
  // would count several times on them.
  if (isFew && hasRepeatedSlices(pickDisplayableInstances(series.instances))) return { ...result, code: 'duplicate_positions' }
  return isFew || result.code === 'irregular_spacing' ? { ok: true, sliceCount, estimatedBytes } : result
}

export function gradeForSpacingMm(mm: number): SpacingGrade {
  if (!(mm > 0)) return 'rough'
  return mm <= GOOD_MM + SPACING_MARGIN_MM ? 'good' : mm <= ESTIMATE_MM + SPACING_MARGIN_MM ? 'estimate' : 'rough'
}

function gapKind(gap: number, usual: number): 'regular' | 'missing' | 'uneven' {
  if (isLikeUsualGap(gap, usual)) return 'regular'
  const ratio = gap / usual
  const whole = Math.round(ratio)
  return whole >= 2 && Math.abs(ratio - whole) <= MISSING_WITHIN ? 'missing' : 'uneven'
}

const isPlaced = ({ imagePositionPatient: position }: InstanceRecord) => position !== undefined && position.every(Number.isFinite)

/** Where some images lack their orientation, they have that of the others. */
function withOrientation(images: readonly InstanceRecord[]): readonly InstanceRecord[] {
  if (images.every((image) => image.imageOrientationPatient)) return images
  const imageOrientationPatient = images.find((image) => isPlaced(image) && image.imageOrientationPatient)?.imageOrientationPatient
  return images.map((image) => (image.imageOrientationPatient ? image : { ...image, imageOrientationPatient }))
}

export const analyzeSliceSpacing = remember((instances: readonly InstanceRecord[]): SliceSpacingAnalysis => {
  const images = pickDisplayableInstances(instances)
  if (images.some(sharesFile)) return { ok: false, reason: 'shared_file' }
  if (images.length < 2) return { ok: false, reason: 'single_slice' }
  if (images.filter(isPlaced).length < 2) return { ok: false, reason: 'missing_ipp' }
  const positions = positionsOf(withOrientation(images))
  const gaps = gapsBetween(positions).filter((gap) => gap >= SAME_POSITION_MM)
  const even = spacingBeforeRounding(positions)
  const spacingMm = even ?? median(gaps)
  if (!spacingMm) return { ok: false, reason: 'insufficient_geometry' }

  const kinds = new Set(even ? [] : gaps.map((gap) => gapKind(gap, spacingMm)))
  const thicknessMm = median(images.flatMap(({ sliceThickness: thickness = 0 }) => (thickness > 0 && Number.isFinite(thickness) ? [thickness] : []))) ?? null
  const { tilted, angleDeg } = detectGantryTilt(images)
  return {
    ok: true,
    spacingMm,
    uneven: kinds.has('uneven'),
    missingSlices: kinds.has('missing'),
    hasGaps: thicknessMm !== null && spacingMm > thicknessMm + Math.max(0.01, 0.05 * thicknessMm),
    gantryTilt: tilted,
    gantryTiltDeg: angleDeg,
    grade: gradeForSpacingMm(spacingMm),
    thicknessMm,
  }
})

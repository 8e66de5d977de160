/** How far the slices of a series lie apart, and how far a volume made of them can be trusted. */
import { checkSeriesEligibility, hasRepeatedSlices, type CheckedSeries, type SeriesEligibility } from '#shared/studies/series-eligibility.ts'
import { detectGantryTilt } from '#shared/geometry/gantry-tilt.ts'
import { dot } from '#shared/geometry/vectors.ts'
import { pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { planeNormalFromIop } from '#shared/images/plane-normal.ts'
import { remember } from '#shared/remember.ts'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'

export type SpacingGrade = VolumeResultRecord['spacingGrade']

export type SliceSpacing = {
  readonly ok: true
  /** The usual distance between neighbours. */
  readonly spacingMm: number
  readonly uneven: boolean
  readonly missingSlices: boolean
  /** Between one slice and the next lies tissue that no slice shows. */
  readonly hasGaps: boolean
  readonly gantryTilt: boolean
  readonly gantryTiltDeg: number
  readonly grade: SpacingGrade
  readonly thicknessMm: number | null
}

export type SliceSpacingAnalysis =
  | SliceSpacing
  | { readonly ok: false; readonly reason: 'single_slice' | 'missing_ipp' | 'insufficient_geometry' }

const GOOD_MM = 1.5
const ESTIMATE_MM = 3
/** Of the usual gap. */
const UNIFORM_WITHIN = 0.1
/** Of a whole number of usual gaps. */
const MISSING_WITHIN = 0.15
const SAME_POSITION_MM = 1e-6

/** Slices drawn one by one need less of a series than a volume does: neither many of them nor even gaps. */
export function checkVolumeMeasureEligibility(series: CheckedSeries): SeriesEligibility {
  const result = checkSeriesEligibility(series)
  const { sliceCount, estimatedBytes } = result
  if (result.ok) return result
  const isFew = result.code === 'too_few_slices' && sliceCount >= 1
  // Few slices have not been looked at any further, and each place would count as often as it was taken.
  if (isFew && hasRepeatedSlices(pickDisplayableInstances(series.instances))) return { ...result, code: 'duplicate_positions' }
  return isFew || result.code === 'irregular_spacing' ? { ok: true, sliceCount, estimatedBytes } : result
}

function median(values: readonly number[]): number | undefined {
  const sorted = values.toSorted((a, b) => a - b)
  const middle = (sorted.length - 1) / 2
  return sorted.length === 0 ? undefined : (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle)]!) / 2
}

export function gradeForSpacingMm(mm: number): SpacingGrade {
  if (!(mm > 0)) return 'rough'
  return mm <= GOOD_MM ? 'good' : mm <= ESTIMATE_MM ? 'estimate' : 'rough'
}

function gapKind(gap: number, usual: number): 'regular' | 'missing' | 'uneven' {
  const ratio = gap / usual
  if (Math.abs(ratio - 1) <= UNIFORM_WITHIN) return 'regular'
  const whole = Math.round(ratio)
  return whole >= 2 && Math.abs(ratio - whole) <= MISSING_WITHIN ? 'missing' : 'uneven'
}

const isPlaced = ({ imagePositionPatient: position }: InstanceRecord) => position !== undefined && position.every(Number.isFinite)

export const analyzeSliceSpacing = remember((instances: readonly InstanceRecord[]): SliceSpacingAnalysis => {
  const images = pickDisplayableInstances(instances)
  if (images.length < 2) return { ok: false, reason: 'single_slice' }
  const placed = images.filter(isPlaced)
  if (placed.length < 2) return { ok: false, reason: 'missing_ipp' }
  const orientation = placed.find(({ imageOrientationPatient }) => imageOrientationPatient)?.imageOrientationPatient
  const normal = orientation && planeNormalFromIop(orientation)
  const positions = normal ? placed.map(({ imagePositionPatient }) => dot(imagePositionPatient!, normal)).toSorted((a, b) => a - b) : []
  const gaps = positions.slice(1).map((position, index) => position - positions[index]!).filter((gap) => gap > SAME_POSITION_MM)
  const spacingMm = median(gaps)
  if (!spacingMm) return { ok: false, reason: 'insufficient_geometry' }

  const kinds = new Set(gaps.map((gap) => gapKind(gap, spacingMm)))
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

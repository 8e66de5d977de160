/**
 * Whether the slices of a series make a regular volume, as MPR and all other windows with a volume need it. This is judged by
 * the records alone.
 */
import { isNonImageKind, pickDisplayableInstances } from '../images/instance-predicates.ts'
import type { InstanceRecord } from '../images/instance-record.ts'
import { singleFrames } from '../images/single-frames.ts'
import { getSeriesFrameCount } from './series-queries.ts'
import { finish, RECORDS_PER_STEP, someInSteps, type Steps } from '../steps.ts'
import type { IndexSeries } from './study-index.ts'
import { isScoutOrLocalizerSeries } from './localizer-series.ts'
import { degreesBetween } from '../geometry/angles.ts'
import { directionsOf, planeNormalFromIop } from '../geometry/slices/slice-plane.ts'
import { hasDerivableSliceSpacing, hasRepeatedSlicePositions, hasUniformSliceSpacing } from '../geometry/slices/slice-spacing.ts'
import { isCt, isMr } from '../images/modality.ts'

/** Names the first check that fails. The texts for the user stand under "mpr.errors." in the viewer's messages. */
export type IneligibilityCode =
  | 'unsupported_modality' | 'localizer_series' | 'too_few_slices' | 'missing_pixel_data'
  | 'inconsistent_geometry' | 'bad_spacing' | 'duplicate_positions' | 'irregular_spacing'

type VolumeSize = { readonly sliceCount: number; readonly estimatedBytes: number }
export type SeriesEligibility = VolumeSize & ({ readonly ok: true } | { readonly ok: false; readonly code: IneligibilityCode })

/** The parts of a series that the check reads. */
export type CheckedSeries = Pick<IndexSeries, 'kind' | 'modality' | 'seriesDescription' | 'instances'>

const MIN_SLICES_MR = 24
const MIN_SLICES = 32
/** Directions further apart than this would shift the edge of an image by several pixels against the others. */
const MAX_DEVIATION_DEG = 1

export function mprMinSliceCountForModality(modality: string): number {
  return isMr(modality) ? MIN_SLICES_MR : MIN_SLICES
}

/** The numbers that are filled into the texts for the codes. */
export function mprEligibilityErrorI18n(modality = ''): { readonly min: number } {
  return { min: mprMinSliceCountForModality(modality) }
}

export function estimateVolumeBytes(instances: readonly InstanceRecord[], sliceCount: number): number {
  const { rows = 0, columns = 0, bitsAllocated = 16 } = instances.find((image) => image.rows && image.columns) ?? {}
  return Math.max(0, sliceCount) * rows * columns * Math.max(1, Math.ceil(bitsAllocated / 8))
}

const isSized = ({ rows = 0, columns = 0 }: InstanceRecord) => rows > 0 && columns > 0

function hasOtherSizes(images: readonly InstanceRecord[]): Steps<boolean> {
  const first = images.find(isSized)
  return someInSteps(images, (image) => isSized(image) && (image.rows !== first?.rows || image.columns !== first?.columns))
}

/** Whether some images lie in another direction than most of them. */
function* hasOtherDirections(images: readonly InstanceRecord[]): Steps<boolean> {
  const orientations = new Map<string, { readonly iop: readonly number[]; images: number }>()
  let last: { readonly iop: readonly number[]; images: number } | undefined
  for (const [index, { imageOrientationPatient: iop }] of images.entries()) {
    if (index % RECORDS_PER_STEP === 0) yield
    if (!iop) continue
    // As a rule an image has the orientation of the one before, which is quick to find out. There may be a hundred
    // thousand images.
    if (!last?.iop.every((part, axis) => part === iop[axis])) {
      if (!planeNormalFromIop(iop)) continue
      const key = iop.map((part) => part.toFixed(4)).join()
      last = orientations.get(key) ?? { iop, images: 0 }
      orientations.set(key, last)
    }
    last.images++
  }
  const [usual, ...others] = [...orientations.values()].toSorted((a, b) => b.images - a.images).map(({ iop }) => directionsOf(iop))
  return others.some((directions) => directions.some((way, side) => degreesBetween(way, usual![side]!) > MAX_DEVIATION_DEG))
}

/** Whether several images show the same position. Where slices lie in several directions nobody can tell. */
export const hasRepeatedSlices = (images: readonly InstanceRecord[]): boolean =>
  !finish(hasOtherDirections(images)) && hasRepeatedSlicePositions(images)

type Check = readonly [code: IneligibilityCode, fails: (images: readonly InstanceRecord[], sliceCount: number) => boolean | Steps<boolean>]

const checked = new WeakMap<CheckedSeries['instances'], CheckedSeries & { readonly result: SeriesEligibility }>()

/**
 * Keeps the answer for each list of images, since several buttons ask about the series on screen. A new index brings
 * new lists.
 */
export const checkSeriesEligibility = (series: CheckedSeries): SeriesEligibility => finish(checkEligibilityInSteps(series))

export function* checkEligibilityInSteps({ kind, modality, seriesDescription, instances }: CheckedSeries): Steps<SeriesEligibility> {
  const known = checked.get(instances)
  if (known && known.kind === kind && known.modality === modality && known.seriesDescription === seriesDescription) return known.result
  const series = { kind, modality, seriesDescription, instances }
  const result = yield* check(series)
  checked.set(instances, { ...series, result })
  return result
}

function* check(series: CheckedSeries): Steps<SeriesEligibility> {
  if (isNonImageKind(series.kind)) return { ok: false, code: 'unsupported_modality', sliceCount: 0, estimatedBytes: 0 }
  const images = singleFrames(pickDisplayableInstances(series.instances))
  yield
  const sliceCount = getSeriesFrameCount(series)
  const modality = series.modality || images[0]?.modality || ''
  const checks: readonly Check[] = [
    ['unsupported_modality', () => !isCt(modality) && !isMr(modality)],
    ['localizer_series', () => isScoutOrLocalizerSeries(series, images)],
    ['too_few_slices', () => sliceCount < mprMinSliceCountForModality(modality)],
    ['missing_pixel_data', () => someInSteps(images, ({ hasPixelData }) => !hasPixelData)],
    ['inconsistent_geometry', () => hasOtherSizes(images)],
    ['inconsistent_geometry', () => hasOtherDirections(images)],
    ['bad_spacing', () => !hasDerivableSliceSpacing(images)],
    ['duplicate_positions', () => hasRepeatedSlicePositions(images)],
    ['irregular_spacing', () => !hasUniformSliceSpacing(images)],
  ]
  const size = { sliceCount, estimatedBytes: estimateVolumeBytes(images, sliceCount) }
  for (const [code, fails] of checks) {
    yield
    const isFailed = fails(images, sliceCount)
    if (typeof isFailed === 'boolean' ? isFailed : yield* isFailed) return { ok: false, code, ...size }
  }
  return { ok: true, ...size }
}

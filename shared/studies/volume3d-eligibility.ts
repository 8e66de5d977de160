/** Decides which series can be shown in 3-D, judged by their records alone. */
import { pickDisplayableInstances } from '../images/instance-predicates.ts'
import type { InstanceRecord } from '../images/instance-record.ts'
import { singleFrames } from '../images/single-frames.ts'
import { remember } from '../remember.ts'
import { checkSeriesEligibility, type CheckedSeries, type SeriesEligibility } from './volume-eligibility.ts'
import { SPACING_MARGIN_MM } from '../geometry/slices/slice-limits.ts'
import { typicalSliceSpacingMm } from '../geometry/slices/slice-spacing.ts'
import { isMr } from '../images/modality.ts'

type Refused = Omit<Extract<SeriesEligibility, { ok: false }>, 'code'> & { readonly code: 'in_colour' | 'mr_derived_series' | 'mr_too_few_slices' | 'mr_thick_slices' }
type Volume3dEligibility = SeriesEligibility | Refused

export const MR_3D_MIN_SLICES = 60
export const MR_3D_MAX_SLICE_SPACING_MM = 2

/** Each image of such a series is already a view through the whole volume. */
const DERIVED_IMAGE_TYPE_VALUES = new Set(['MIP', 'MNIP', 'MINIP', 'PROJECTION IMAGE', 'CPR'])
/** These must be words of their own, though digits and signs may touch them. */
const DERIVED_WORDS = /(?<![A-Z])(MIP|MINIP|MNIP)(?![A-Z])/
const ANGIO_WORDS = /(?<![A-Z])(ANGIO|(TOF|MRA|MRV|PC|PCA)(?![A-Z]))/

const firstDescription = (instances: readonly InstanceRecord[]) => instances.find(({ seriesDescription }) => seriesDescription)?.seriesDescription

function isDerivedMrSeries({ seriesDescription }: CheckedSeries, images: readonly InstanceRecord[]): boolean {
  const isDerived = ({ imageType }: InstanceRecord) => imageType?.some((value) => DERIVED_IMAGE_TYPE_VALUES.has(value.trim().toUpperCase()))
  return images.some(isDerived) || DERIVED_WORDS.test((seriesDescription || firstDescription(images) || '').toUpperCase())
}

/** Whether the series was taken to show vessels. */
export function isMrAngioSeries(instances: readonly InstanceRecord[]): boolean {
  return instances.some(({ angioFlag }) => angioFlag) || ANGIO_WORDS.test((firstDescription(instances) ?? '').toUpperCase())
}

/** The 3-D view and curved MPR make their pictures of a single value for each voxel. */
export const isSeriesInColour = ({ instances }: Pick<CheckedSeries, 'instances'>): boolean => instances.some(({ isInColour }) => isInColour)

export const checkVolume3dEligibility = remember((series: CheckedSeries): Volume3dEligibility => {
  const eligibility = checkSeriesEligibility(series)
  const images = singleFrames(pickDisplayableInstances(series.instances))
  if (!eligibility.ok) return eligibility
  const refused = (code: Refused['code']): Refused => ({ ...eligibility, ok: false, code })
  if (isSeriesInColour(series)) return refused('in_colour')
  if (!isMr(series.modality || images[0]?.modality)) return eligibility
  if (isDerivedMrSeries(series, images)) return refused('mr_derived_series')
  if (eligibility.sliceCount < MR_3D_MIN_SLICES) return refused('mr_too_few_slices')
  const spacing = typicalSliceSpacingMm(images)
  return spacing !== undefined && spacing > MR_3D_MAX_SLICE_SPACING_MM + SPACING_MARGIN_MM ? refused('mr_thick_slices') : eligibility
})

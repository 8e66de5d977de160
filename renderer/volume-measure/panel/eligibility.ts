/** Which series have the control for measuring volumes, and which of them can be measured. */
import type { CheckedSeries, SeriesEligibility } from '#shared/geometry/series-eligibility.ts'
import { checkVolumeMeasureEligibility } from '../lesions/slice-spacing.ts'

export const isVolumeMeasureModality = ({ modality = '' }: Pick<CheckedSeries, 'modality'>): boolean => ['CT', 'MR'].includes(modality.toUpperCase())

/** By the series' record: a new index brings new ones. */
const checked = new WeakMap<CheckedSeries, SeriesEligibility>()

export function volumeMeasureEligibilityCached(series: CheckedSeries): SeriesEligibility {
  const result = checked.get(series) ?? checkVolumeMeasureEligibility(series)
  checked.set(series, result)
  return result
}

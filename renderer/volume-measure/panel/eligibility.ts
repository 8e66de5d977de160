/** Which series have the control for measuring volumes. */
import type { CheckedSeries } from '#shared/studies/series-eligibility.ts'

export const isVolumeMeasureModality = ({ modality = '' }: Pick<CheckedSeries, 'modality'>): boolean => ['CT', 'MR'].includes(modality.toUpperCase())

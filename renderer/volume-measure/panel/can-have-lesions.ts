/** Tells which series have the control for measuring lesions. */
import { VOLUME_MEASURE_ENABLED } from '#shared/settings/build-settings.ts'
import type { CheckedSeries } from '#shared/studies/volume-eligibility.ts'

export const isVolumeMeasureModality = ({ modality = '' }: Pick<CheckedSeries, 'modality'>): boolean => ['CT', 'MR'].includes(modality.toUpperCase())

export const canHaveLesions = (series: Pick<CheckedSeries, 'modality'>): boolean => VOLUME_MEASURE_ENABLED && isVolumeMeasureModality(series)

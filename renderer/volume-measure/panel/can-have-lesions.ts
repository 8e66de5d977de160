/** Tells which series have the control for measuring lesions. */
import { isCt, isMr } from '#shared/images/modality.ts'
import { VOLUME_MEASURE_ENABLED } from '#shared/settings/build-settings.ts'
import type { CheckedSeries } from '#shared/studies/volume-eligibility.ts'

export const isVolumeMeasureModality = ({ modality }: Pick<CheckedSeries, 'modality'>): boolean => isCt(modality) || isMr(modality)

export const canHaveLesions = (series: Pick<CheckedSeries, 'modality'>): boolean => VOLUME_MEASURE_ENABLED && isVolumeMeasureModality(series)

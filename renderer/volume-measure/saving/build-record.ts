import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { i18n } from '../../ui/index.ts'
import { lesionDiameters, lesionExtras } from '../body/lesion-extras.ts'
import { lesionName, lesionSaveName, methodOf, type Lesion } from '../../lesions/index.ts'
import { abcFiguresOf } from '../measured/lesion-figures.ts'
import type { Measured } from '../measured/measured-cell.ts'
import { gradeForSpacingMm } from '../measured/spacing-analysis.ts'
import { thresholdParamsOf } from '../measured/threshold-params.ts'
import { savedLines, savedOutlines } from '../results/saved-drawing.ts'
import { isSavedUnchanged, volumeOf } from './unsaved.ts'

export const defaultName = (n: number) => i18n.t('viewer:volumeMeasure.result.defaultName', { n })

export const nameOf = (lesion: Lesion): string => lesionName(lesion, defaultName)
/** `taken` are the names that other lesions of the study are saved under, and `list` the lesions of the cell. */
export const saveNameOf = (lesion: Lesion, taken: readonly string[], list: readonly Lesion[]): string =>
  lesionSaveName(lesion, taken, defaultName, list.filter((other) => other !== lesion).map(nameOf))

/**
 * Makes the record that the study's file gets. It replaces an earlier record of the same lesion. The lesion must be one
 * that can be saved.
 */
export async function buildLesionRecord(lesion: Lesion, cell: Measured, name: string): Promise<VolumeResultRecord> {
  const { recordId, drawing, color, wizard } = lesion
  const { stack } = cell
  const { seriesInstanceUID, seriesDescription, modality, instances } = cell.series
  const spacingMm = stack.spacingMm!
  const method = methodOf(lesion)
  const shared = {
    id: recordId,
    name: name.trim(),
    color,
    method,
    createdAt: new Date().toISOString(),
    volumeCm3: volumeOf(lesion, stack)!,
    seriesInstanceUID,
    seriesDescription,
    spacingMm,
    spacingGrade: gradeForSpacingMm(spacingMm),
  }
  if (method === 'abc') {
    const { aMm = 0, bMm = 0, heightMm = 0 } = abcFiguresOf(drawing, stack)
    const { outlines, ...lines } = savedLines(drawing)
    return { ...shared, uncertainty: null, diameters: null, abc: { aMm, bMm, heightMm }, ...lines, signal: null, voxelCount: 0, outlines }
  }
  const threshold = method === 'auto' && wizard ? thresholdParamsOf(drawing.grownBy ?? wizard, stack) : undefined
  const [{ uncertainty, signal, voxelCount }, outlines] = await Promise.all([lesionExtras(drawing, stack, { modality, instances }), savedOutlines(drawing, stack)])
  return {
    ...shared, uncertainty, diameters: lesionDiameters(drawing, stack) ?? null, signal, voxelCount, ...outlines,
    ...(threshold && { threshold }),
  }
}

/** These saved records with the figures of what is drawn now, since the user may have changed a lesion after he saved it. */
export const presentRecords = (records: readonly VolumeResultRecord[], cell: Measured): Promise<readonly VolumeResultRecord[]> =>
  Promise.all(records.map((record) => {
    const lesion = cell.lesions.find(({ saved }) => saved?.record.id === record.id)
    const isChanged = lesion && volumeOf(lesion, cell.stack) !== undefined && !isSavedUnchanged(lesion, cell.stack, [record])
    return isChanged ? buildLesionRecord(lesion, cell, record.name) : record
  }))

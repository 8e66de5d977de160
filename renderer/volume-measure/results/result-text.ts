/** Describes a saved lesion as text for the clipboard. */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { formatMeasured, formatNumber, formatValue, i18n, inCm3 } from '../../ui/index.ts'

/** The number alone, for texts that have the unit themselves. Small volumes have two decimals, large ones one. */
export const cm3Digits = (cm3: number): string => formatNumber(cm3, { decimals: cm3 < 10 ? 2 : 1 })

export const formatCm3 = (cm3: number | undefined): string => inCm3(cm3 === undefined ? '—' : cm3Digits(cm3))

/** The three diameters. Both kinds of measuring know them, though under different names. */
export function formatDiameters({ diameters, abc }: Pick<VolumeResultRecord, 'diameters' | 'abc'>): string | undefined {
  if (diameters) return `${[diameters.majorMm, diameters.minorMm, diameters.heightMm].map((mm) => formatMeasured(mm)).join(' × ')} mm`
  return abc && `A ${formatMeasured(abc.aMm)} × B ${formatMeasured(abc.bMm)} × C ${formatMeasured(abc.heightMm)} mm`
}

export const formatShells = ({ innerShellCm3, outerShellCm3 }: NonNullable<VolumeResultRecord['uncertainty']>): string =>
  `−${cm3Digits(innerShellCm3)} / +${formatCm3(outerShellCm3)}`

/** Date and time, written like the dates of studies. A text that is no time is answered as it is. */
export function localTime(iso: string): string {
  const date = new Date(iso)
  return Number.isNaN(date.getTime()) ? iso : date.toLocaleString('en-GB', { dateStyle: 'short', timeStyle: 'short' })
}

export function resultText(record: VolumeResultRecord): string {
  const t = i18n.getFixedT(null, 'viewer', 'volumeMeasure.result')
  const { volumeCm3, uncertainty, signal } = record
  const diameters = formatDiameters(record)
  const lines: readonly (readonly [label: string, value: string | null | undefined])[] = [
    [t('field.method'), t(`method.${record.method}`)],
    [t('field.series'), record.seriesDescription || '—'],
    [t('field.spacing'), `${formatNumber(record.spacingMm, { decimals: 2 })} mm (${record.spacingGrade})`],
    [t('field.uncertainty'), uncertainty && formatShells(uncertainty)],
    [t('field.diameters'), diameters],
    [
      t('field.signal'),
      signal && `mean ${formatValue(signal.mean)} · min ${formatValue(signal.min)} · max ${formatValue(signal.max)} ${signal.unit}`,
    ],
    [t('field.voxels'), `${record.voxelCount}`],
    [t('field.date'), record.createdAt],
  ]
  return [record.name, `${formatCm3(volumeCm3)} (${cm3Digits(volumeCm3)} mL)`, ...lines.flatMap(([label, value]) => (value ? [`${label}: ${value}`] : []))].join('\n')
}

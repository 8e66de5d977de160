import type { TFunction } from 'i18next'
import { formatNumber } from '../../ui/index.ts'
import type { Histogram } from './histogram.ts'

export function histogramTexts({ count, min, max, mean, bins, isSampled }: Histogram, unit: string, t: TFunction<'viewer'>) {
  const isHounsfield = unit.toUpperCase() === 'HU'
  const value = (number: number) =>
    `${formatNumber(number, { decimals: isHounsfield ? 0 : 1 })} ${isHounsfield ? 'HU' : unit.trim() || t('roiHistogram.rawPixels')}`
  const texts = { min: value(min), max: value(max) }
  const summary = t('roiHistogram.summary', {
    ...texts,
    mean: value(mean),
    bins: bins.length === 1 ? t('roiHistogram.bin') : t('roiHistogram.bins', { count: bins.length }),
    count,
  })
  return { ...texts, hasUnit: unit.trim() !== '', summary: isSampled ? `${summary}, ${t('roiHistogram.sampled')}` : summary }
}

import type { TFunction } from 'i18next'
import { RAW } from '../../imaging/index.ts'
import { pixelValue } from '../texts/measured-number.ts'
import type { Histogram } from './histogram.ts'

export function histogramTexts({ count, min, max, mean, bins, isSampled }: Histogram, unit: string, t: TFunction<'viewer'>) {
  const written = unit === RAW ? t('roiHistogram.rawPixels') : unit
  const value = (number: number) => `${pixelValue(number, unit)} ${written}`.trim()
  const texts = { min: value(min), max: value(max) }
  const summary = t('roiHistogram.summary', {
    ...texts,
    mean: value(mean),
    bins: bins.length === 1 ? t('roiHistogram.bin') : t('roiHistogram.bins', { count: bins.length }),
    count,
  })
  return { ...texts, isRaw: unit === RAW, summary: isSampled ? `${summary}, ${t('roiHistogram.sampled')}` : summary }
}

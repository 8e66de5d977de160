import { useCallback, useEffect, useState, useSyncExternalStore } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { reportUsage } from '../../analytics/index.ts'
import { followPictures, isOnPicture } from '../../imaging/index.ts'
import { Spinner } from '../../ui/index.ts'
import { selectedDrawings } from '../drawings/drawings.ts'
import { HistogramChart } from './histogram-chart.tsx'
import styles from './histogram-section.module.css'
import { histogramTexts } from './histogram-texts.ts'
import { histogramOf, isMeasurable, type RegionHistogram } from './region-histogram.ts'

/** The histogram is counted only after the region has not changed for this long. */
const QUIET_MS = 100

type Phase = 'hidden' | 'computing' | 'error' | RegionHistogram

/**
 * The histogram of the selected region. Shows nothing unless exactly one region is selected and lies on the picture in this viewport: beside
 * the facts of another image, its values would pass for those of that image.
 */
export function HistogramSection({ viewportId }: { readonly viewportId: string }) {
  const { t } = useTranslation('viewer')
  const phase = usePhase(viewportId)
  if (phase === 'hidden') return null
  return (
    <section className={styles.section}>
      <h3>{t('roiHistogram.title')}</h3>
      {phase === 'computing' && <p className={styles.computing}><Spinner label={t('roiHistogram.computing')} /><span aria-hidden>{t('roiHistogram.computing')}</span></p>}
      {phase === 'error' && <p className={styles.error} role="alert">{t('roiHistogram.error')}</p>}
      {typeof phase === 'object' && (phase.histogram.count === 0 ? <p>{t('roiHistogram.empty')}</p> : <Ready {...phase} />)}
    </section>
  )
}

function usePhase(viewportId: string): Phase {
  const selected = useStore(selectedDrawings)
  const [only] = selected.length === 1 && isMeasurable(selected[0]!) ? selected : []
  const isSeen = useSyncExternalStore(
    useCallback((onPicture) => followPictures(viewportId, onPicture), [viewportId]),
    () => only !== undefined && isOnPicture(only, viewportId),
  )
  const region = isSeen ? only : undefined
  const [result, setResult] = useState<{ readonly of: typeof selected; readonly phase: Phase }>()
  useEffect(() => {
    if (!region) return undefined
    const timer = setTimeout(() => {
      const histogram = histogramOf(region)
      setResult({ of: selected, phase: histogram === null ? 'hidden' : (histogram ?? 'error') })
    }, QUIET_MS)
    return () => clearTimeout(timer)
  }, [region, selected])
  const phase = !region ? 'hidden' : result?.of === selected ? result.phase : 'computing'

  const isReady = typeof phase === 'object' && phase.histogram.count > 0
  useEffect(() => {
    if (!isReady) return
    reportUsage({ type: 'featureUsed', feature: 'roi_histogram' })
    reportUsage({ type: 'featureResult', feature: 'histogram', result: 'ok' })
  }, [isReady])
  return phase
}

function Ready({ histogram, unit }: RegionHistogram) {
  const { t } = useTranslation('viewer')
  const { min, max, summary, isRaw } = histogramTexts(histogram, unit, t)
  const disclaimer = isRaw ? t('roiStats.notHuDisclaimer') : undefined
  return (
    <>
      <HistogramChart histogram={histogram} label={disclaimer ? `${summary}. ${disclaimer}` : summary} />
      <p className={styles.ends}>
        <span>{min}</span>
        <span>{max}</span>
      </p>
      <p>{summary}</p>
      {disclaimer && <p>{disclaimer}</p>}
    </>
  )
}

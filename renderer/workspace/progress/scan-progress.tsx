import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, ProgressBar, tooltip } from '../../ui/index.ts'
import { cancelOpen, hasStudies, isBusy, scanSession, useScanSession } from '../../session/index.ts'
import { nextReadingEstimate, type ReadingEstimate } from './reading-estimate.ts'
import { useScanActivity } from './scan-activity.ts'
import styles from './scan-progress.module.css'
import { useRenderCount } from './scan-render-counts.ts'
import { scannedShare } from './scanned-share.ts'
import { timeLeftText } from './time-left.ts'

/**
 * Shows how far the opening of a source has come, and lets the user cancel it. This stands in the middle of the window
 * until there are studies, and at the foot of the window afterwards.
 */
export function ScanProgress({ place }: { readonly place: 'middle' | 'foot' }) {
  const isShown = useScanSession((session) => isBusy(session) && session.scanProgress !== null && (place === 'foot') === hasStudies(session))
  const epoch = useScanSession((session) => session.epoch)
  return isShown && <RunningScan key={epoch} place={place} />
}

function RunningScan({ place }: { readonly place: 'middle' | 'foot' }) {
  useRenderCount('progress')
  const { t } = useTranslation()
  const activity = useScanActivity()
  const progress = useScanSession(({ scanProgress }) => scanProgress) ?? { filesProcessed: 0, dicomFilesFound: 0 }
  const unpacking = useScanSession((session) => session.unpacking)
  const isUnpackingOne = useScanSession(({ scanSource, scanProgress }) => scanSource === 'zip' && !scanProgress?.filesProcessed)
  const elapsed = useElapsedSeconds()
  const { filesProcessed, dicomFilesFound, totalFilesExpected } = progress
  const fileCounts = totalFilesExpected
    ? t('scanProgress.statsWithTotal', { current: filesProcessed, total: totalFilesExpected, dicom: dicomFilesFound })
    : t('scanProgress.stats', { files: filesProcessed, dicom: dicomFilesFound })
  const counts = unpacking ? t('scanProgress.archives', unpacking) : !isUnpackingOne && fileCounts
  const { shown, spoken } = useSecondsLeft()
  const details = [counts, elapsed >= 1 && clockText(elapsed), shown && timeLeftText(shown, t)].filter(Boolean).join(' · ')
  return (
    <div className={styles[place]}>
      <span role="status" className={styles.activity}>
        {activity}
      </span>
      <div className={styles.bar}>
        <ProgressBar label={activity} value={unpacking ? unpacking.done / unpacking.total : scannedShare(progress)} />
      </div>
      <span className={styles.details} {...tooltip(details)}>
        {details}
      </span>
      <span role="status" className={styles.spoken}>
        {spoken && timeLeftText(spoken, t)}
      </span>
      <Button variant={place === 'foot' ? 'quiet' : 'plain'} className={styles.cancel} onClick={cancelOpen}>
        {t('scanProgress.cancel')}
      </Button>
    </div>
  )
}

/** Writes a time as minutes and seconds, such as 1:05. */
function clockText(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

function useElapsedSeconds(): number {
  const startedAt = useScanSession((session) => session.startedAt)
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  return startedAt === null ? 0 : Math.max(0, Math.floor((now - startedAt) / 1000))
}

const ESTIMATED_EVERY_MS = 2000
const SPOKEN_EVERY_MS = 30_000

/** The time that is left. `spoken` is for screen readers and changes less often than `shown`. */
function useSecondsLeft(): { readonly shown?: number; readonly spoken?: number } {
  const [seconds, setSeconds] = useState<{ shown?: number; spoken?: number }>({})
  useEffect(() => {
    let estimate: ReadingEstimate | undefined
    let spokenAt = -Infinity
    const estimateAgain = () => {
      const { filesProcessed = 0, totalFilesExpected = 0 } = scanSession.getState().scanProgress ?? {}
      const atMs = Date.now()
      estimate = nextReadingEstimate(estimate, { atMs, loaded: filesProcessed, total: totalFilesExpected })
      const shown = estimate.secondsLeft
      const isSpoken = shown !== undefined && atMs - spokenAt >= SPOKEN_EVERY_MS
      if (isSpoken) spokenAt = atMs
      setSeconds(({ spoken }) => ({ shown, spoken: isSpoken ? shown : spoken }))
    }
    estimateAgain()
    const timer = setInterval(estimateAgain, ESTIMATED_EVERY_MS)
    return () => clearInterval(timer)
  }, [])
  return seconds
}

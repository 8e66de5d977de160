import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, ProgressBar, tooltip } from '../ui/index.ts'
import { cancelOpen } from './open-sources.ts'
import { useScanActivity } from './scan-activity.ts'
import { scannedShare, scanSecondsLeft } from './scan-estimate.ts'
import styles from './scan-progress.module.css'
import { useRenderCount } from './scan-render-counts.ts'
import { isBusy, useScanSession } from './scan-session.ts'
import { timeLeftText } from './time-left.ts'

/** How the opening of a source goes on, and the way to end it. */
export function ScanProgress() {
  const isShown = useScanSession((session) => isBusy(session) && session.scanProgress !== null)
  return isShown && <RunningScan />
}

function RunningScan() {
  useRenderCount('progress')
  const { t } = useTranslation()
  const activity = useScanActivity()
  const progress = useScanSession(({ scanProgress }) => scanProgress) ?? { filesProcessed: 0, dicomFilesFound: 0 }
  const elapsed = useElapsedSeconds()
  const { filesProcessed, dicomFilesFound, totalFilesExpected } = progress
  const counts = totalFilesExpected
    ? t('scanProgress.statsWithTotal', { current: filesProcessed, total: totalFilesExpected, dicom: dicomFilesFound })
    : t('scanProgress.stats', { files: filesProcessed, dicom: dicomFilesFound })
  const secondsLeft = scanSecondsLeft(progress, elapsed)
  const times = [elapsed >= 1 && clockText(elapsed), secondsLeft !== undefined && timeLeftText(secondsLeft, t)]
  const details = [counts, ...times].filter(Boolean).join(' · ')
  return (
    <div className={styles.progress}>
      <span role="status" className={styles.activity}>
        {activity}
      </span>
      <div className={styles.bar}>
        <ProgressBar label={activity} value={scannedShare(progress)} />
      </div>
      <span className={styles.details} {...tooltip(details)}>
        {details}
      </span>
      <Button look="quiet" className={styles.cancel} onClick={cancelOpen}>
        {t('scanProgress.cancel')}
      </Button>
    </div>
  )
}

/** 1:05 */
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

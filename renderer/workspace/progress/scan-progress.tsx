import { TriangleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, ProgressBar, tooltip } from '../../ui/index.ts'
import { cancelOpen, isBusy, scanSession, useScanSession } from '../../session/index.ts'
import { useScanActivity } from './scan-activity.ts'
import styles from './scan-progress.module.css'
import { useRenderCount } from './scan-render-counts.ts'
import { scannedShare } from './scanned-share.ts'
import { secondsLeft } from './seconds-left.ts'

/** Shows how far the opening of a source has come, and lets the user cancel it. */
export function ScanProgress() {
  const isShown = useScanSession((session) => isBusy(session) && session.scanProgress !== null)
  const epoch = useScanSession((session) => session.epoch)
  return isShown && <RunningScan key={epoch} />
}

function RunningScan() {
  useRenderCount('progress')
  const { t } = useTranslation()
  const activity = useScanActivity()
  const progress = useScanSession(({ scanProgress }) => scanProgress) ?? { filesProcessed: 0, dicomFilesFound: 0 }
  const unpacking = useScanSession((session) => session.unpacking)
  const isUnpackingOne = useScanSession(({ scanSource, scanProgress }) => scanSource === 'zip' && !scanProgress?.filesProcessed)
  const { elapsed, left } = useTimes()
  const { filesProcessed, dicomFilesFound, totalFilesExpected } = progress
  const fileCounts = totalFilesExpected
    ? t('scanProgress.statsWithTotal', { current: filesProcessed, total: totalFilesExpected, dicom: dicomFilesFound })
    : t('scanProgress.stats', { files: filesProcessed, dicom: dicomFilesFound })
  const counts = unpacking ? t('scanProgress.archives', unpacking) : !isUnpackingOne && fileCounts
  const times = [elapsed >= 1 && clockText(elapsed), left && t('scanProgress.timeLeft', { time: clockText(left) })].filter(Boolean).join(' · ')
  return (
    <div className={styles.progress}>
      <span role="status" className={styles.text} {...tooltip(activity)}>
        {activity}
      </span>
      {/* It comes later, and so must stand where it does not push the bar away from the pointer. */}
      {progress.slowOpenHint && (
        <>
          <TriangleAlert aria-hidden className={styles.slow} />
          <span className={`${styles.text} ${styles.hint}`} {...tooltip(t('scanProgress.cdSlowHint'))}>
            {t('scanProgress.cdSlowHint')}
          </span>
        </>
      )}
      {/* The bar belongs to it, since the figures themselves need a wide window. */}
      <div className={styles.amount} {...tooltip([counts, times].filter(Boolean).join(' · '))}>
        <div className={styles.bar}>
          <ProgressBar label={activity} value={unpacking ? unpacking.done / unpacking.total : scannedShare(progress)} />
        </div>
        <span className={styles.figures}>
          {counts && <span className={styles.counts}>{times ? `${counts} · ` : counts}</span>}
          {times}
        </span>
      </div>
      <Button variant="quiet" className={styles.cancel} onClick={cancelOpen}>
        {t('scanProgress.cancel')}
      </Button>
    </div>
  )
}

/** Writes a time as minutes and seconds, such as 1:05. */
function clockText(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

/** How many seconds have passed and how many are left. Both change once a second, however often progress arrives. */
function useTimes(): { readonly elapsed: number; readonly left?: number } {
  const [times, setTimes] = useState<{ elapsed: number; left?: number }>({ elapsed: 0 })
  useEffect(() => {
    const tick = () => {
      const { startedAt, scanProgress } = scanSession.getState()
      const elapsed = startedAt === null ? 0 : Math.max(0, (Date.now() - startedAt) / 1000)
      setTimes({ elapsed: Math.floor(elapsed), left: scanProgress ? secondsLeft(scanProgress, elapsed) : undefined })
    }
    tick()
    const timer = setInterval(tick, 1000)
    return () => clearInterval(timer)
  }, [])
  return times
}

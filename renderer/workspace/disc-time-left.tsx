import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { nextDiscEstimate, type DiscEstimate, type DiscSample } from './disc-estimate.ts'
import { seriesLoadProgress } from './series-load-progress.ts'
import styles from './study-browser.module.css'
import { timeLeftText } from './time-left.ts'

const SHOWN_EVERY_MS = 2000
const SPOKEN_EVERY_MS = 30_000

function currentSample(): DiscSample {
  const rows = [...seriesLoadProgress.getState().byHost.values()]
  const sum = (of: 'loaded' | 'total') => rows.reduce((files, row) => files + row[of], 0)
  return { atMs: Date.now(), loaded: sum('loaded'), total: sum('total') }
}

/** Mounted while a disc is being read. Screen readers hear it less often than it changes. */
export function DiscTimeLeft() {
  const { t } = useTranslation()
  const [{ shown, spoken }, setSeconds] = useState<{ shown?: number; spoken?: number }>({})
  useEffect(() => {
    let estimate: DiscEstimate | undefined
    let spokenAt = -Infinity
    const look = () => {
      const sample = currentSample()
      estimate = nextDiscEstimate(estimate, sample)
      const shown = estimate.secondsLeft
      const isTold = shown === undefined || sample.atMs - spokenAt >= SPOKEN_EVERY_MS
      if (isTold) spokenAt = shown === undefined ? -Infinity : sample.atMs
      setSeconds(({ spoken }) => ({ shown, spoken: isTold ? shown : spoken }))
    }
    look()
    const timer = setInterval(look, SHOWN_EVERY_MS)
    return () => clearInterval(timer)
  }, [])
  const textOf = (seconds: number | undefined) => seconds !== undefined && timeLeftText(seconds, t)
  return (
    <>
      <span aria-hidden>{textOf(shown)}</span>
      <span role="status" className={styles.spoken}>
        {textOf(spoken)}
      </span>
    </>
  )
}

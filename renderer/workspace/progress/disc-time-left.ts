import { useEffect, useState } from 'react'
import { isBusy, seriesLoadProgress, useScanSession } from '../../session/index.ts'
import { nextReadingEstimate, type ReadingEstimate } from './reading-estimate.ts'

const ESTIMATED_EVERY_MS = 2000
const SPOKEN_EVERY_MS = 30_000

type SecondsLeft = { readonly shown?: number; readonly spoken?: number }

const UNKNOWN: SecondsLeft = {}

/** How many files of all series together the host has read from the disc, and how many there are. */
function filesRead(): { readonly loaded: number; readonly total: number } {
  const sum = { loaded: 0, total: 0 }
  for (const { loaded, total } of seriesLoadProgress.getState().byHost.values()) {
    sum.loaded += loaded
    sum.total += total
  }
  return sum
}

/**
 * How many seconds it will take until a disc is read. Nothing is answered for other sources. `spoken` is for screen readers and
 * changes less often than `shown`.
 */
export function useDiscSecondsLeft(): SecondsLeft {
  const isActive = useScanSession((session) => session.scanSource === 'cd' && isBusy(session))
  const [seconds, setSeconds] = useState(UNKNOWN)
  useEffect(() => {
    if (!isActive) return undefined
    let estimate: ReadingEstimate | undefined
    let spokenAt = -Infinity
    const estimateAgain = () => {
      const atMs = Date.now()
      estimate = nextReadingEstimate(estimate, { atMs, ...filesRead() })
      const shown = estimate.secondsLeft
      const isSpoken = shown !== undefined && atMs - spokenAt >= SPOKEN_EVERY_MS
      if (isSpoken) spokenAt = atMs
      setSeconds(({ spoken }) => ({ shown, spoken: isSpoken ? shown : spoken }))
    }
    estimateAgain()
    const timer = setInterval(estimateAgain, ESTIMATED_EVERY_MS)
    return () => {
      clearInterval(timer)
      setSeconds(UNKNOWN)
    }
  }, [isActive])
  return seconds
}

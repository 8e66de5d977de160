import { useEffect, useState } from 'react'

/** Most series appear sooner than this. A message or a dimmed button would only flicker, so only longer waits are shown. */
const WORTH_SHOWING_MS = 300

export function useLongWait(isWaiting: boolean): boolean {
  const [isLong, setLong] = useState(false)
  useEffect(() => {
    if (!isWaiting) return
    const timer = setTimeout(() => setLong(true), WORTH_SHOWING_MS)
    return () => {
      clearTimeout(timer)
      setLong(false)
    }
  }, [isWaiting])
  return isLong
}

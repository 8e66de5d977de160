import { useEffect, useState } from 'react'

/** Most series appear sooner than a message can be read or a button seen to go dim; only longer waits are worth showing. */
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

import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useScanSession } from './scan-session.ts'
import styles from './splash.module.css'
import { Wordmark } from './wordmark.tsx'

const SHOWN_MS = 1500
const FADING_MS = 600

/** Greets for a moment. Whoever opens something wants to see that instead. */
export function Splash() {
  const { t } = useTranslation()
  const isOpening = useScanSession(({ scanStatus }) => scanStatus !== 'idle')
  const [stage, setStage] = useState<'shown' | 'fading' | 'gone'>('shown')
  useEffect(() => {
    const timers = [setTimeout(() => setStage('fading'), SHOWN_MS), setTimeout(() => setStage('gone'), SHOWN_MS + FADING_MS)]
    return () => timers.forEach(clearTimeout)
  }, [])
  if (stage === 'gone' || isOpening) return null
  return (
    <div className={styles.splash} data-fading={stage === 'fading' || undefined}>
      <Wordmark />
      <p>{t('tagline')}</p>
    </div>
  )
}

import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import styles from './splash.module.css'
import { Wordmark } from './wordmark.tsx'

const SHOWN_MS = 1000
const FADING_MS = 600

const splash = createStore(() => ({ isEnded: false }))

/** At once: whoever opens something wants to see that instead. */
export const endSplash = () => splash.setState({ isEnded: true })

/** Greets until the window behind it is there, and for a moment more. */
export function Splash({ isWindowReady }: { readonly isWindowReady: boolean }) {
  const { t } = useTranslation()
  const isEnded = useStore(splash, (state) => state.isEnded)
  const [stage, setStage] = useState<'shown' | 'fading' | 'gone'>('shown')
  useEffect(() => {
    if (!isWindowReady) return
    const timers = [setTimeout(() => setStage('fading'), SHOWN_MS), setTimeout(() => setStage('gone'), SHOWN_MS + FADING_MS)]
    return () => timers.forEach(clearTimeout)
  }, [isWindowReady])
  if (stage === 'gone' || isEnded) return null
  return (
    <div className={styles.splash} data-fading={stage === 'fading' || undefined}>
      <Wordmark />
      <p>{t('tagline')}</p>
    </div>
  )
}

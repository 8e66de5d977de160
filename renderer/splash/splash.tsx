import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import './splash.css'
import { Wordmark } from './wordmark.tsx'

const SHOWN_MS = 1500
const FADING_MS = 600

type SplashStage = 'shown' | 'fading' | 'gone'

const splash = createStore((): { readonly stage: SplashStage } => ({ stage: 'shown' }))

/** Whatever the user must not miss waits for the stage 'gone'. */
export const useSplashStage = (): SplashStage => useStore(splash, ({ stage }) => stage)

/** Removes the splash at once. Whoever opens something wants to see that instead. */
export const endSplash = () => splash.setState({ stage: 'gone' })

const fadeSplash = () => splash.setState(({ stage }) => ({ stage: stage === 'gone' ? 'gone' : 'fading' }))

/** Covers the window until it is ready, and for a moment more. */
export function Splash({ isWindowReady }: { readonly isWindowReady: boolean }) {
  const { t } = useTranslation()
  const stage = useSplashStage()
  useEffect(() => {
    if (!isWindowReady) return
    const timers = [setTimeout(fadeSplash, SHOWN_MS), setTimeout(endSplash, SHOWN_MS + FADING_MS)]
    return () => timers.forEach(clearTimeout)
  }, [isWindowReady])
  if (stage === 'gone') return null
  return (
    <div className="splash" data-fading={stage === 'fading' || undefined}>
      <Wordmark />
      <p>{t('tagline')}</p>
    </div>
  )
}

import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { crosshairHint } from '../engine/plane-mouse.ts'
import styles from './crosshair-hint.module.css'

/** The distance from the pointer in pixels. */
const AWAY = 14

/** Says beside the pointer what a press on the crosshairs would do. */
export function CrosshairHint() {
  const { t } = useTranslation('viewer')
  const grip = useStore(crosshairHint, (hint) => hint.grip)
  const box = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const follow = ({ clientX, clientY }: MouseEvent) => {
      // In `translate`, 100% is the size of the hint itself: the hint stays within the window.
      const kept = (at: number, most: string) => `min(${at + AWAY}px, ${most} - 100%)`
      if (box.current) box.current.style.translate = `${kept(clientX, '100vw')} ${kept(clientY, '100vh')}`
    }
    window.addEventListener('mousemove', follow, { capture: true })
    return () => window.removeEventListener('mousemove', follow, { capture: true })
  }, [])
  return (
    <div ref={box} role="tooltip" className={styles.hint} hidden={!grip}>
      {grip && t(`mpr.crosshairHints.${grip}`)}
    </div>
  )
}

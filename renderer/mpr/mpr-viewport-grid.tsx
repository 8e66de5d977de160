/*
 * Lays out one frame per plane, hands their elements to the viewport setup together with the
 * volume, and shows a waiting text until that setup has succeeded. Refs are attached before layout
 * effects run, so the setup finds the elements in place. A new volume destroys the old viewports
 * and sets them up again.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { rangeFromWindow } from '../imaging/index.ts'
import type { VolumeViewProps } from '../volume-window/index.ts'
import { destroyMprViewports, resizeMprViewports, setupMprViewports, type PlaneElements } from './engine/planes.ts'
import { applyMprControls } from './engine/controls.ts'
import { followCrosshairMouse } from './engine/crosshair-mouse.ts'
import './engine/plane-tools.ts'
import styles from './mpr-viewport-grid.module.css'
import { PLANES } from './plane-camera.ts'

export function MprViewportGrid({ session, volume, onFailed }: VolumeViewProps) {
  const { t } = useTranslation('viewer')
  const elements = useRef<Partial<Record<(typeof PLANES)[number], HTMLDivElement>>>({})
  const grid = useRef<HTMLDivElement>(null)
  const [isReady, setReady] = useState(false)

  useLayoutEffect(() => {
    // A copy, because React clears the refs on unmount and the cleanup must still get the elements
    // that were set up.
    const all = { ...elements.current } as PlaneElements
    const voi = session.stackSnapshot?.voi
    setupMprViewports(all, volume, voi && rangeFromWindow(voi)).then(
      (isThere) => {
        // A falsy result neither applies the controls nor marks the view as ready, and it does not
        // count as a failure.
        if (!isThere) return
        applyMprControls()
        setReady(true)
      },
      (error) => {
        console.error('The planes could not be shown:', error)
        onFailed()
      },
    )
    return () => destroyMprViewports(all)
  }, [volume])
  useEffect(() => {
    const observer = new ResizeObserver(resizeMprViewports)
    observer.observe(grid.current!)
    return () => observer.disconnect()
  }, [])

  return (
    <div ref={grid} className={styles.grid}>
      {PLANES.map((plane) => (
        <section ref={(frame) => frame ? followCrosshairMouse(frame, plane) : undefined} key={plane} className={styles.plane} data-plane={plane}>
          <h2 className={styles.name}>{t(`mpr.planes.${plane}`)}</h2>
          <div ref={(element) => void (elements.current[plane] = element ?? undefined)} className={styles.image} />
        </section>
      ))}
      {!isReady && <p className={styles.waiting}>{t('mpr.loadingVolume')}</p>}
    </div>
  )
}

import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { planeOfSlices } from '#shared/geometry/body-planes.ts'
import { noteIssue, type Plane } from '../../imaging/index.ts'
import { useHistoryKeys } from '../../tools/index.ts'
import { followSizes, useKeys } from '../../ui/index.ts'
import { windowToBegin, type VolumeViewProps } from '../../volume-window/index.ts'
import { Volume3dPanel } from '../../volume3d/index.ts'
import { resizeMprViewports, type PlaneElements } from '../engine/mpr-planes.ts'
import { showPlanes } from '../engine/show-planes.ts'
import { PLANES } from '../planes/mpr-cameras.ts'
import { CrosshairHint } from './crosshair-hint.tsx'
import { areaOf, AREA_OF_3D, LAYOUT_WITH_3D, layoutOf, mprArrangement, offers3d, toggleMaximized } from './layouts.ts'
import { MprViewport } from './mpr-viewport.tsx'
import styles from './mpr-viewport-grid.module.css'

export const MPR_GRID_ID = 'mpr-grid'

const viewOf = (grid: HTMLElement, plane: Plane) => grid.querySelector<HTMLDivElement>(`[data-plane='${plane}'] [data-view]`)!

/** The three planes and, for a CT, the 3-D view beside them. */
export function MprViewportGrid({ session, volume, onFailed }: VolumeViewProps) {
  const { t } = useTranslation('viewer')
  const { preset, maximized, is3dOpen } = useStore(mprArrangement)
  const has3d = is3dOpen && offers3d(session)
  const { columns, rows, widths = `repeat(${columns}, minmax(0, 1fr))`, cells } = has3d ? LAYOUT_WITH_3D : layoutOf(preset)
  const grid = useRef<HTMLDivElement>(null)
  const [isReady, setReady] = useState(false)
  useKeys('mpr', { maximize: toggleMaximized })
  useHistoryKeys()

  const show = useEffectEvent((elements: PlaneElements) =>
    showPlanes({
      elements,
      seriesInstanceUID: session.seriesInstanceUID,
      volume,
      range: windowToBegin(session, volume),
      start: session.stackSnapshot?.point,
      onReady: () => setReady(true),
      onFailed(error) {
        console.error('The planes could not be shown:', error)
        noteIssue('viewport_render_crashed', { seriesUID: session.seriesInstanceUID })
        onFailed(error)
      },
    }),
  )
  useLayoutEffect(() => {
    const elements = Object.fromEntries(
      PLANES.map((plane) => [plane, viewOf(grid.current!, plane)]),
    ) as PlaneElements
    const end = show(elements)
    const unfollow = followSizes(Object.values(elements), resizeMprViewports)
    return () => {
      unfollow()
      end()
    }
  }, [])

  const isInUse = isReady && !volume.isGrowing
  useEffect(() => {
    // A popup gives the keyboard back to the element that had it before. With a view focused from the start, that is
    // never a toolbar button.
    if (isInUse && document.activeElement === document.body) viewOf(grid.current!, mprArrangement.getState().active).focus()
  }, [isInUse])

  const shape = maximized ? '100% / 100%' : `repeat(${rows}, minmax(0, 1fr)) / ${widths}`
  return (
    <div ref={grid} id={MPR_GRID_ID} className={styles.grid} style={{ gridTemplate: shape }}>
      {PLANES.map((plane) => (
        <MprViewport key={plane} plane={plane} phase={session.labels?.phase} cell={cells[plane]}>
          {volume.isGrowing && isReady && plane !== planeOfSlices(volume.grid) && <p className={styles.building}>{t('mpr.loadingVolume')}</p>}
        </MprViewport>
      ))}
      {has3d && isInUse && (
        <section aria-label={t('mpr3d.label')} className={styles.volume} style={{ gridArea: areaOf(AREA_OF_3D) }} hidden={maximized !== null}>
          <Volume3dPanel session={session} volume={volume} />
        </section>
      )}
      {!isReady && (
        <p role="status" className={styles.building}>
          {t('mpr.loadingVolume')}
        </p>
      )}
      <CrosshairHint />
    </div>
  )
}

import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { pointOfPlace } from '#shared/geometry/volume-grid.ts'
import { noteIssue } from '../../imaging/index.ts'
import { useHeldWork } from '../../leaving/index.ts'
import { followSizes, useKeys } from '../../ui/index.ts'
import { windowToBegin, type VolumeViewProps } from '../../volume-window/index.ts'
import { pictures, resizeReferenceViews, setCurvedMprCrosshairWorldCenter, type ReferenceElements } from '../engine/reference-cameras.ts'
import { showReferenceViews } from '../engine/show-reference-views.ts'
import { beginCurve, curve, isLineDrawn } from '../state/centerline.ts'
import { redoInCurvedMpr, undoInCurvedMpr } from '../state/lengths.ts'
import { DRAW_PLANES, suggestWindow, viewSettings } from '../state/view-settings.ts'
import { CprCrossSectionViewport } from './cpr-cross-section-viewport.tsx'
import { CprStripViewport } from './cpr-strip-viewport.tsx'
import { CurvedMprReferenceViewport } from './curved-mpr-reference-viewport.tsx'
import styles from './curved-mpr-viewport-grid.module.css'

/** Moves the reference views to the position of the cross-section, except while the user draws. Answers the function that ends it. */
function followPosition(): () => void {
  const follow = () => {
    const { volume, bundle, position } = curve.getState()
    const { mode } = viewSettings.getState()
    const point = bundle?.polyline[position]
    if (volume && point && mode !== 'draw') setCurvedMprCrosshairWorldCenter(pointOfPlace(volume.grid, point))
  }
  const unfollow = curve.subscribe((now, before) => (now.bundle !== before.bundle || now.position !== before.position) && follow())
  const unfollowMode = viewSettings.subscribe((now, before) => now.mode !== before.mode && follow())
  return () => {
    unfollow()
    unfollowMode()
  }
}

export const CPR_PANEL_ID = 'curved-mpr-images'

/** The reference view on which the centre line is drawn, and beside it the images that are made along the line. */
export function CurvedMprViewportGrid({ session, volume, onFailed }: VolumeViewProps) {
  const { t } = useTranslation('viewer')
  const references = useRef<HTMLDivElement>(null)
  const isSeen = useStore(pictures, ({ coronal, sagittal }) => (coronal ?? sagittal) !== undefined)
  useKeys('window', { undo: undoInCurvedMpr, redo: redoInCurvedMpr })
  useHeldWork('centerlines', useStore(curve, isLineDrawn) ? 1 : 0)

  const show = useEffectEvent((elements: ReferenceElements) => {
    beginCurve(volume)
    suggestWindow(windowToBegin(session, volume))
    return showReferenceViews({
      elements,
      volume,
      onFailed(error) {
        console.error('The reference views could not be shown:', error)
        noteIssue('viewport_render_crashed', { seriesUID: session.seriesInstanceUID })
        onFailed(error)
      },
    })
  })
  useLayoutEffect(() => {
    const elements = Object.fromEntries(
      DRAW_PLANES.map((plane) => [plane, references.current!.querySelector(`[data-plane='${plane}'] [data-view]`)]),
    ) as ReferenceElements
    const end = show(elements)
    const unfollow = followSizes(Object.values(elements), resizeReferenceViews)
    return () => {
      unfollow()
      end()
    }
  }, [])

  useEffect(followPosition, [])

  return (
    <div className={styles.grid}>
      <div ref={references} className={styles.references}>
        {DRAW_PLANES.map((plane) => (
          <CurvedMprReferenceViewport key={plane} plane={plane} />
        ))}
        {!isSeen && (
          <p role="status" className={styles.waiting}>
            {t('mpr.loadingVolume')}
          </p>
        )}
      </div>
      <div id={CPR_PANEL_ID} className={styles.images}>
        <CprStripViewport view="coronal" />
        <CprStripViewport view="sagittal" />
        <CprCrossSectionViewport />
      </div>
    </div>
  )
}

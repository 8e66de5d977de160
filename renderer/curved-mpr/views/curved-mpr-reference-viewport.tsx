import { useRef, type PointerEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { patientSides } from '#shared/geometry/body-planes.ts'
import { distanceInView } from '#shared/geometry/view-place.ts'
import { cellView } from '../../imaging/index.ts'
import { isPressSpent } from '../../ui/index.ts'
import { PatientSides, SliceScrollBar } from '../../viewer/index.ts'
import { inPicture, PatientLines, placeIn } from '../../volume-window/index.ts'
import { CURVED_MPR_VIEWPORT_IDS, moveCrossing, pictures, zoomCurvedMprReferenceViewports } from '../engine/reference-cameras.ts'
import { isFar, placeOf, pointAt } from '../line/flat-view.ts'
import { addPoint, curve } from '../state/centerline.ts'
import { viewSettings, type DrawPlane } from '../state/view-settings.ts'
import { CenterlineDrawOverlay, DrawHint } from './centerline-draw-overlay.tsx'
import { Crosshairs } from './crosshairs.tsx'
import { followDrag } from './drag.ts'
import styles from './reference-viewport.module.css'

/** A press this close to a point of the line means that point, even if the point lies on another slice. Beside one that is far away, it means the slice. */
const HIT_RADIUS_PX = 12

/** How fast a drag with Ctrl or Command held zooms. */
const ZOOM_PER_PX = 0.006

/** A finger may move this far in a tap. */
const TAP_PX = 10

/** The finger that is down, as long as it may be a tap. */
let tapping: number | undefined

/** Fingers that try to scroll or to zoom must set no points: the line would run through them. */
function followTap(event: PointerEvent<HTMLDivElement>, tap: () => void): void {
  const { pointerId, isPrimary, clientX, clientY } = event
  tapping = isPrimary ? pointerId : undefined
  followDrag(event, (moved) => {
    if (Math.hypot(moved.clientX - clientX, moved.clientY - clientY) > TAP_PX) tapping = undefined
  }, () => {
    if (tapping === pointerId) tap()
  })
}

function press(event: PointerEvent<HTMLDivElement>, plane: DrawPlane): void {
  const { currentTarget: view } = event
  const picture = pictures.getState()[plane]
  if (event.button !== 0 || !picture || isPressSpent()) return
  const place = placeIn(view, event)
  if (viewSettings.getState().mode === 'draw') {
    const isTaken = curve.getState().line.some((point) => !isFar(picture, point) && distanceInView(placeOf(picture, point), place) <= HIT_RADIUS_PX)
    const set = () => void (isTaken || addPoint(pointAt(picture, place)))
    if (event.pointerType === 'touch') followTap(event, set)
    else set()
    return
  }
  if (event.ctrlKey || event.metaKey) {
    let last = event.clientY
    followDrag(event, ({ clientY }) => {
      zoomCurvedMprReferenceViewports(Math.exp((clientY - last) * ZOOM_PER_PX))
      last = clientY
    })
    return
  }
  moveCrossing(pointAt(picture, place))
  // The wheel may scroll to another slice during the drag, so the picture is asked for each time.
  followDrag(event, (moved) => moveCrossing(pointAt(pictures.getState()[plane] ?? picture, placeIn(view, moved))))
}

/** The slice that each view shows, for its scroll bar. */
const slices = (['coronal', 'sagittal'] as const).map((plane) => {
  const position = createStore(() => ({ sliceIndex: 0, sliceTotal: 0 }))
  pictures.subscribe(({ [plane]: picture }) => {
    if (picture) position.setState({ sliceIndex: picture.sliceIndex, sliceTotal: picture.sliceTotal })
  })
  return position
})

/** A reference view, seen from the front or from the side. Both lie in the same cell, and only one of them is shown. */
export function CurvedMprReferenceViewport({ plane }: { readonly plane: DrawPlane }) {
  const { t } = useTranslation('viewer')
  const isSeen = useStore(viewSettings, ({ drawPlane }) => drawPlane === plane)
  const isTarget = useStore(viewSettings, ({ mode }) => mode === 'draw') && isSeen
  const position = slices[plane === 'coronal' ? 0 : 1]!
  /**
   * The first press of a double click may have set the point under the pointer, and the double click must not delete it
   * again.
   */
  const clickedFirst = useRef<EventTarget>(null)
  const showSlice = (slice: number) => void cellView(CURVED_MPR_VIEWPORT_IDS[plane])?.showSlice(slice)
  return (
    <section aria-label={t(`mpr.planes.${plane}`)} inert={!isSeen} data-plane={plane} data-target={isTarget || undefined} className={styles.view}>
      <div
        className={styles.stage}
        onContextMenu={(event) => event.preventDefault()}
        onClickCapture={({ detail, target }) => {
          if (detail === 1) clickedFirst.current = target
        }}
        onDoubleClickCapture={(event) => {
          if (event.target !== clickedFirst.current) event.stopPropagation()
        }}
      >
        <div data-view className={styles.image} onPointerDownCapture={(event) => press(event, plane)} />
        {/* Points that lie under these texts must still be seen. */}
        <div className={styles.texts}>
          <h2>
            {t(`mpr.planes.${plane}`)}
            {isTarget && ` · ${t('curvedMpr.drawTarget')}`}
          </h2>
          {isTarget && <DrawHint plane={plane} />}
        </div>
        <PatientLines />
        <Overlay plane={plane} isTarget={isTarget} />
        <SliceScrollBar slices={position} isActive={isSeen} aimedSlice={() => position.getState().sliceIndex} onChange={showSlice} />
      </div>
      {/* The empty line keeps its height when the hint goes, or the image would jump. */}
      <p className={styles.hint}>{isTarget && t('curvedMpr.scrollHint')}</p>
    </section>
  )
}

/** A component of its own, so that each new picture of the view renders only this part of the page. */
function Overlay({ plane, isTarget }: { readonly plane: DrawPlane; readonly isTarget: boolean }) {
  const layer = useRef<SVGSVGElement>(null)
  const picture = useStore(pictures, ({ [plane]: shown }) => shown)
  if (!picture) return null
  return (
    <>
      <svg
        ref={layer}
        className={styles.layer}
        // The point that was just set lies under the pointer and would catch the wheel, which is meant for the image.
        onWheel={({ nativeEvent }) => layer.current?.parentElement?.querySelector('[data-view]')?.dispatchEvent(new WheelEvent(nativeEvent.type, nativeEvent))}
      >
        {isTarget ? <CenterlineDrawOverlay plane={plane} picture={picture} /> : <Crosshairs plane={plane} picture={picture} />}
      </svg>
      <PatientSides sides={patientSides(picture.camera)} {...inPicture} />
    </>
  )
}

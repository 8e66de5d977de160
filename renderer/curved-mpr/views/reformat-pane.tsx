import { useEffect, useRef, type PointerEvent, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { Size } from '#shared/geometry/view-place.ts'
import { createWheelSteps, draggedWindow, notchesOf, rangeFromWindow, windowFromRange, windowStepIn } from '../../imaging/index.ts'
import { isPressSpent } from '../../ui/index.ts'
import { PatientSides } from '../../viewer/index.ts'
import { inPicture, PatientLines } from '../../volume-window/index.ts'
import { CURVED_MPR_VIEWPORT_IDS } from '../engine/reference-cameras.ts'
import { cprWheelStep } from '../reformat/layout.ts'
import { sidesOf, type CprView } from '../reformat/sides.ts'
import { curve, setPosition } from '../state/centerline.ts'
import { setWindowLevel, viewSettings } from '../state/view-settings.ts'
import { followDrag } from './drag.ts'
import { ImageCanvas } from './image-canvas.tsx'
import styles from './reformat-pane.module.css'
import { sizeOf } from './size-of.ts'

/** How far the window widens at least for each pixel that the right button is dragged down. */
const WIDTH_PER_PX = 4

const positions = () => curve.getState().bundle?.polyline.length ?? 0

type ReformatPaneProps = {
  readonly view: CprView
  readonly label: string
  /** Draws the image onto the canvas. It is undefined while there is no image. */
  readonly draw: ((canvas: HTMLCanvasElement) => void) | undefined
  /** How many positions along the line a drag of so many pixels goes, in a view of the given size. */
  readonly positionsFor: (pixels: number, size: Size) => number
  /** Takes the left button while the user measures. The other buttons and the wheel then do nothing. */
  readonly onMeasure?: (event: PointerEvent<HTMLCanvasElement>) => void
  readonly hint: string
  /** Tells assistive programs what is written on the canvas. */
  readonly description?: string
}

/** The frame that the strips and the cross-section share: texts, scrolling, and dragging for position and window. */
export function ReformatPane({ view, label, draw, positionsFor, onMeasure, hint, description }: ReformatPaneProps) {
  const { t } = useTranslation('viewer')
  const mode = useStore(viewSettings, (state) => state.mode)
  const pane = useRef<HTMLElement>(null)
  const isMeasuring = onMeasure !== undefined
  useEffect(() => {
    const steps = createWheelSteps()
    const scroll = (event: WheelEvent) => {
      const notches = steps(notchesOf(event), performance.now())
      event.preventDefault()
      event.stopPropagation()
      // A pinch on a touchpad comes as turns of the wheel with Ctrl.
      if (!isMeasuring && !event.ctrlKey) setPosition(curve.getState().position + notches * cprWheelStep(positions(), event.shiftKey))
    }
    const element = pane.current!
    // React registers wheel listeners as passive, and those cannot keep the page from scrolling.
    element.addEventListener('wheel', scroll, { passive: false })
    return () => element.removeEventListener('wheel', scroll)
  }, [isMeasuring])

  const press = (event: PointerEvent<HTMLCanvasElement>) => {
    const startY = event.clientY
    if (event.button === 0 && onMeasure) return isPressSpent() ? undefined : onMeasure(event)
    if (event.button === 0 && mode === 'scrub') {
      const { position } = curve.getState()
      const size = sizeOf(event.currentTarget)
      followDrag(event, ({ clientY }) => setPosition(position + positionsFor(clientY - startY, size)))
    }
    if (event.button === 2 && !onMeasure) {
      const { windowLevel: { center, width }, unit } = viewSettings.getState()
      const before = rangeFromWindow({ wl: center, ww: width })
      const step = Math.max(WIDTH_PER_PX * unit, windowStepIn(CURVED_MPR_VIEWPORT_IDS.coronal) ?? 0)
      const isInverted = curve.getState().volume?.isInverted
      followDrag(event, ({ clientY }) => {
        const way = clientY - startY
        // The value that is black stays so.
        const { wl, ww } = windowFromRange(draggedWindow(before, [way, (isInverted ? -way : way) / 2], step))
        setWindowLevel({ center: wl, width: ww })
      })
    }
  }
  return (
    <section ref={pane} aria-label={label} data-view={view} className={styles.pane} onContextMenu={(event) => event.preventDefault()}>
      {draw ? (
        <>
          <div className={`viewport-element ${styles.image}`}>
            <ImageCanvas draw={draw} role="img" aria-label={label} aria-description={description} data-mode={isMeasuring ? 'measure' : mode === 'scrub' ? mode : undefined} onPointerDown={press} />
            <Sides view={view} />
          </div>
          <div className={styles.texts}>
            {!isMeasuring && <Position />}
            <p className={styles.hint} data-on-image>{hint}</p>
          </div>
        </>
      ) : (
        <p className={styles.empty}>{t('curvedMpr.cprStripEmpty')}</p>
      )}
      <h2 className={styles.label} {...inPicture} data-on-image>{label}</h2>
      {draw && <PatientLines />}
    </section>
  )
}

function Position(): ReactNode {
  const { t } = useTranslation('viewer')
  const index = useStore(curve, ({ position }) => position + 1)
  const total = useStore(curve, ({ bundle }) => bundle?.polyline.length ?? 0)
  return <p className={styles.position}>{t('overlays.imageIndex', { index, total })}</p>
}

/** A component of its own, for along a curved line the sides change with each position. */
function Sides({ view }: Pick<ReformatPaneProps, 'view'>): ReactNode {
  const sides = useStore(curve, useShallow(({ bundle, position }) => bundle && sidesOf(view, bundle, position)))
  return <PatientSides sides={sides} {...inPicture} data-on-image />
}

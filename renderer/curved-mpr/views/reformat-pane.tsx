import { useEffect, useRef, type PointerEvent, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { Size } from '#shared/geometry/view-place.ts'
import { createWheelSteps } from '../../imaging/index.ts'
import { PatientSides } from '../../volume-window/index.ts'
import { cprWheelStep } from '../reformat/layout.ts'
import { sidesOf, type CprView } from '../reformat/sides.ts'
import { frameAtPosition } from '../reformat/straighten.ts'
import { curve, setPosition } from '../state/centerline.ts'
import { looks, setWindowLevel } from '../state/modes.ts'
import { followDrag } from './drag.ts'
import { ImageCanvas } from './image-canvas.tsx'
import styles from './reformat-pane.module.css'
import { sizeOf } from './size-of.ts'

/** As far as the browser scrolls, about. */
const NOTCH_PX = 100
/** Of the window, for each px that the right button is dragged down. */
const [CENTER_PER_PX, WIDTH_PER_PX] = [2, 4]

const positions = () => curve.getState().bundle?.polyline.length ?? 0

type ReformatPaneProps = {
  readonly view: CprView
  readonly label: string
  /** Nothing while there is no image. */
  readonly draw: ((canvas: HTMLCanvasElement) => void) | undefined
  /** How far along the line a drag by so many px leads, in a view of that size. */
  readonly positionsFor: (pixels: number, size: Size) => number
  /** The left button, and only it, does something else here. */
  readonly onMeasure?: (event: PointerEvent<HTMLCanvasElement>) => void
  readonly hint: string
  /** What is drawn on the image and says something. */
  readonly description?: string
}

/** An image of the centre line with its texts, and what the mouse does on all of them alike. */
export function ReformatPane({ view, label, draw, positionsFor, onMeasure, hint, description }: ReformatPaneProps) {
  const { t } = useTranslation('viewer')
  const mode = useStore(looks, (state) => state.mode)
  const pane = useRef<HTMLElement>(null)
  const isMeasuring = onMeasure !== undefined
  useEffect(() => {
    const notchesOf = createWheelSteps()
    const turn = (event: WheelEvent) => {
      // With Shift held, the browser takes the wheel for a sideways one.
      const notches = notchesOf((event.deltaY || event.deltaX) / NOTCH_PX, performance.now())
      event.preventDefault()
      event.stopPropagation()
      if (!isMeasuring) setPosition(curve.getState().position + notches * cprWheelStep(positions(), event.shiftKey))
    }
    const element = pane.current!
    // React's own listeners cannot keep the page from scrolling.
    element.addEventListener('wheel', turn, { passive: false })
    return () => element.removeEventListener('wheel', turn)
  }, [isMeasuring])

  const press = (event: PointerEvent<HTMLCanvasElement>) => {
    const startY = event.clientY
    if (event.button === 0 && onMeasure) return onMeasure(event)
    if (event.button === 0 && mode === 'scrub') {
      const { position } = curve.getState()
      const size = sizeOf(event.currentTarget)
      followDrag(event, ({ clientY }) => setPosition(position + positionsFor(clientY - startY, size)))
    }
    if (event.button === 2 && !onMeasure) {
      const { center, width } = looks.getState().windowLevel
      followDrag(event, ({ clientY }) => {
        const way = clientY - startY
        setWindowLevel({ center: center + CENTER_PER_PX * way, width: Math.max(1, width + WIDTH_PER_PX * way) })
      })
    }
  }
  return (
    <section ref={pane} aria-label={label} data-view={view} className={styles.pane} onContextMenu={(event) => event.preventDefault()}>
      {draw ? (
        <>
          <div className={`viewport-element ${styles.image}`}>
            <ImageCanvas draw={draw} role="img" aria-label={label} aria-description={description} data-mode={isMeasuring ? 'measure' : mode} onPointerDown={press} />
            <Sides view={view} />
          </div>
          {!isMeasuring && <Position />}
          <p className={styles.hint}>{hint}</p>
        </>
      ) : (
        <p className={styles.empty}>{t('curvedMpr.cprStripEmpty')}</p>
      )}
      <h2 className={styles.label}>{label}</h2>
    </section>
  )
}

function Position(): ReactNode {
  const { t } = useTranslation('viewer')
  const index = useStore(curve, ({ position }) => position + 1)
  const total = useStore(curve, ({ bundle }) => bundle?.polyline.length ?? 0)
  return <span className={styles.position}>{t('overlays.imageIndex', { index, total })}</span>
}

/** Along a curved line they change. */
function Sides({ view }: Pick<ReformatPaneProps, 'view'>): ReactNode {
  const sides = useStore(curve, useShallow(({ bundle, position }) => bundle && sidesOf(view, frameAtPosition(bundle, position))))
  return <PatientSides sides={sides} />
}

import { useEffect, useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { dot, minus } from '#shared/geometry/vectors.ts'
import { isScoutOrLocalizerSeries } from '#shared/studies/localizer-series.ts'
import { cellView, followPictures, takePress } from '../../imaging/index.ts'
import { debugLog, endAll } from '../../ui/index.ts'
import type { Cell } from '../cell/cell.ts'
import { isCovered } from '../state/covered-views.ts'
import { linkedViews } from '../state/linked-views.ts'
import { useIsActive } from '../cell/use-cell.ts'
import styles from './layers.module.css'
import { setAttribute } from './set-attribute.ts'

/** The lines of the cross end this many px before the point, so that they do not hide it. */
const GAP_RADIUS = 12

/**
 * Where the slice lies further from the point, as when a series does not reach it, the cross is faint: what it marks there is something else.
 * A localizer has few images, or one that shows the whole body, and is there for finding the height.
 */
const NEAR_MM = 10

type CursorProps = { readonly cell: Cell; readonly element: HTMLElement }

/** Marks the picked point with a cross in all cells, also where it lies before or behind the slice. In the active cell the user picks it by pressing and dragging. */
export function CursorLayer(props: CursorProps) {
  const isActive = useIsActive(props.cell)
  const isOn = useStore(linkedViews, ({ cursor }) => cursor)
  const isInSight = useStore(linkedViews, ({ cursor, point }) => cursor || point !== null)
  return (
    <>
      {isInSight && <Cross {...props} />}
      {isOn && isActive && <Picker {...props} />}
      {isInSight && !isOn && <Leaver {...props} />}
    </>
  )
}

function crossAt([x, y]: readonly [number, number], { clientWidth: width, clientHeight: height }: Element): string {
  return [
    `M0 ${y}H${Math.max(0, x - GAP_RADIUS)}`, `M${Math.min(width, x + GAP_RADIUS)} ${y}H${width}`,
    `M${x} 0V${Math.max(0, y - GAP_RADIUS)}`, `M${x} ${Math.min(height, y + GAP_RADIUS)}V${height}`,
    `M${x - 4} ${y}a4 4 0 1 0 8 0a4 4 0 1 0 -8 0`,
  ].join('')
}

function Cross({ cell }: Pick<CursorProps, 'cell'>) {
  const layer = useRef<SVGSVGElement>(null)
  const path = useRef<SVGPathElement>(null)
  useLayoutEffect(() => {
    const { series } = cell.listed.getState()
    const reach = isScoutOrLocalizerSeries(series, series.instances) ? Infinity : NEAR_MM
    const draw = () => {
      const { point } = linkedViews.getState()
      if (isCovered(cell.viewportId)) return
      const place = point && cell.placeOf(point)
      setAttribute(path.current!, 'd', place ? crossAt(place, layer.current!) : '')
      const plane = cellView(cell.viewportId)?.plane()
      const isFar = point && plane && Math.abs(dot(minus(point.position, plane.ipp), plane.normal)) > reach
      setAttribute(path.current!, 'opacity', isFar ? '0.35' : '1')
    }
    draw()
    debugLog('3d-cursor', 'mounted', { slot: cell.slot })
    return endAll([followPictures(cell.viewportId, draw), linkedViews.subscribe(draw), () => debugLog('3d-cursor', 'unmounted', { slot: cell.slot })])
  }, [cell])
  return (
    <svg ref={layer} aria-hidden data-qa="patient-cursor" className={styles.layer}>
      <path ref={path} className={styles.cursor} />
    </svg>
  )
}

/** Once a tool has the presses of the cursor, the cross makes way for the first of them. */
function Leaver({ element }: CursorProps) {
  useEffect(() => {
    const leave = () => linkedViews.setState({ point: null })
    element.addEventListener('pointerdown', leave, true)
    return () => element.removeEventListener('pointerdown', leave, true)
  }, [element])
  return null
}

/** Uses the left mouse button for picking the point. The wheel and the other buttons stay with the tools. */
function Picker({ cell, element }: CursorProps) {
  useEffect(() => {
    const end = new AbortController()
    const options = { capture: true, signal: end.signal }
    const pick = (event: PointerEvent) => {
      const view = isCovered(cell.viewportId) ? undefined : cellView(cell.viewportId)
      const position = view?.patientPointAt(event)
      debugLog('3d-cursor', event.type, { slot: cell.slot, picked: position })
      if (position) linkedViews.setState({ point: { position, ...view?.space() } })
    }
    element.addEventListener('pointerdown', (event) => {
      // Two fingers zoom.
      element.classList.remove(styles.dragging!)
      if (event.button !== 0 || !event.isPrimary) return
      takePress(event, element)
      element.classList.add(styles.dragging!)
      pick(event)
    }, options)
    element.addEventListener('pointermove', (event) => element.classList.contains(styles.dragging!) && pick(event), options)
    element.addEventListener('lostpointercapture', () => element.classList.remove(styles.dragging!), options)
    element.classList.add(styles.picks!)
    return () => {
      end.abort()
      element.classList.remove(styles.picks!, styles.dragging!)
    }
  }, [cell, element])
  return null
}

/** What the left button does with the crosshairs and the loupe: at once, where the toolkit first waits for a second press. */
import { createStore } from 'zustand/vanilla'
import { movedOnto } from '#shared/geometry/view-camera.ts'
import { distanceInView, turnInView, type Point } from '#shared/geometry/view-place.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { reportUsage } from '../../analytics/index.ts'
import { deselectAnnotations, isDrawingAt, selectedAnnotations, showLoupe, type Plane } from '../../imaging/index.ts'
import { debugLog } from '../../ui/index.ts'
import { placeIn } from '../../volume-window/index.ts'
import { brightestPointAlongRay } from '../planes/brightest-point.ts'
import { gripAt, type Grip } from '../planes/crosshair-lines.ts'
import { drawsInPlanes, shouldJumpOnClick } from '../planes/mpr-tools.ts'
import { crossingOf, PLANES } from '../planes/mpr-cameras.ts'
import { mprControls } from './controls.ts'
import { setMprCrosshairWorldCenter, turnOtherPlanes } from './crosshairs.ts'
import { crosshairIn } from './crosshairs-tool.ts'
import { MPR_VIEWPORT_IDS, mprView, planeViewport } from './mpr-view.ts'
import { shownVolume } from './planes.ts'

/** What a press at the pointer would take hold of. */
export const crosshairHint = createStore<{ readonly grip: Grip['kind'] | null }>(() => ({ grip: null }))

/** Further than this, a press is no click. */
const CLICK_PX = 3
/** While another tool has the left button, the lines leave it more room. */
const REACH_BESIDE_TOOL = 0.5

const placeInPlane = (plane: Plane, event: MouseEvent): Point => placeIn(planeViewport(plane)!.element, event)

/** Beyond the edge, the view would run after the crossing, and the crossing after the view. */
function keptInView(plane: Plane, [x, y]: Point): Point {
  const { clientWidth, clientHeight } = planeViewport(plane)!.element
  const kept = (at: number, size: number) => Math.max(1, Math.min(size - 1, at))
  return [kept(x, clientWidth), kept(y, clientHeight)]
}

const pointIn = (plane: Plane, place: Point) => planeViewport(plane)!.canvasToWorld([...place]) as Vector3

function gripIn(plane: Plane, place: Point): Grip | undefined {
  const crosshair = crosshairIn(plane)
  const { tool } = mprControls.getState()
  if (!crosshair || drawsInPlanes(tool) || isDrawingAt(MPR_VIEWPORT_IDS[plane], place)) return undefined
  return gripAt(place, crosshair.lines, crosshair.centre, tool === 'crosshairs' ? 1 : REACH_BESIDE_TOOL)
}

/** Answers what each further movement does. */
function takeHold(plane: Plane, grip: Grip, start: Point): (place: Point) => void {
  if (grip.kind === 'rotate') {
    const { centre } = crosshairIn(plane)!
    let last = start
    return (place) => {
      turnOtherPlanes(plane, turnInView(centre, last, place))
      last = place
    }
  }
  const planes = grip.kind === 'move' ? [grip.plane] : othersThan(plane)
  // Of a line, the point that is nearest to the pointer.
  const { cameras } = mprView.getState().view!
  const held = grip.kind === 'move' ? movedOnto(cameras[grip.plane], pointIn(plane, start)) : crossingOf(cameras)
  const [x, y] = planeViewport(plane)!.worldToCanvas([...held])
  const [right, down] = [x - start[0], y - start[1]]
  return (place) => setMprCrosshairWorldCenter(pointIn(plane, keptInView(plane, [place[0] + right, place[1] + down])), planes)
}

type Hold = { readonly move: (place: Point) => void; readonly end?: () => void }

const othersThan = (plane: Plane) => PLANES.filter((other) => other !== plane)

/** Nothing where one of the toolkit's own tools has the button. */
function holdAt(plane: Plane, start: Point, grip: Grip | undefined): Hold | undefined {
  if (grip) return { move: takeHold(plane, grip, start) }
  const { tool } = mprControls.getState()
  if (tool === 'magnify') return showLoupe(planeViewport(plane)!.element, start)
  if (tool !== 'crosshairs') return undefined
  setMprCrosshairWorldCenter(pointIn(plane, start), othersThan(plane))
  return { move: takeHold(plane, { kind: 'center' }, start) }
}

function keepHold(plane: Plane, { move, end }: Hold): void {
  const released = new AbortController()
  const { signal } = released
  const release = () => {
    released.abort()
    end?.()
  }
  window.addEventListener('mousemove', (event) => (event.buttons & 1 ? move(placeInPlane(plane, event)) : release()), { signal })
  window.addEventListener('mouseup', release, { signal })
}

/** A press that did not move. */
function click(plane: Plane, place: Point): void {
  const { slab, tool } = mprControls.getState()
  const { view } = mprView.getState()
  const volume = shownVolume()
  if (!view || !volume) return
  const point = pointIn(plane, place)
  // It may have taken hold of one line only.
  if (tool === 'crosshairs') setMprCrosshairWorldCenter(point, othersThan(plane))
  const brightest = shouldJumpOnClick(slab, tool) && brightestPointAlongRay(volume, point, view.cameras[plane].normal, slab.thicknessMm)
  debugLog('mip-jump', { plane, point, brightest })
  if (!brightest) return
  setMprCrosshairWorldCenter(brightest)
  reportUsage({ type: 'featureUsed', feature: 'mip_jump' })
  reportUsage({ type: 'featureResult', feature: 'mip', result: 'ok' })
}

/** `frame` holds the plane's element. Answers the function that ends it. */
export function followPlaneMouse(frame: HTMLElement, plane: Plane): () => void {
  const end = new AbortController()
  const { signal } = end
  /** Where a click would mean the place itself. */
  let pressedAt: Point | undefined
  const isInView = ({ target }: Event) => planeViewport(plane)?.element.contains(target as Node) === true
  const hint = (event: MouseEvent) => {
    const grip = event.buttons === 0 && isInView(event) ? gripIn(plane, placeInPlane(plane, event))?.kind : undefined
    frame.dataset.grip = grip ?? ''
    crosshairHint.setState({ grip: grip ?? null })
  }
  const down = (event: MouseEvent) => {
    pressedAt = undefined
    crosshairHint.setState({ grip: null })
    if (event.button !== 0 || !isInView(event)) return
    const place = placeInPlane(plane, event)
    if (isDrawingAt(MPR_VIEWPORT_IDS[plane], place)) return
    deselectAnnotations(selectedAnnotations())
    const grip = gripIn(plane, place)
    if (grip?.kind !== 'rotate') pressedAt = place
    const hold = holdAt(plane, place, grip)
    if (!hold) return
    event.stopPropagation()
    keepHold(plane, hold)
  }
  const up = (event: MouseEvent) => {
    if (!pressedAt || !isInView(event)) return
    const place = placeInPlane(plane, event)
    if (distanceInView(place, pressedAt) < CLICK_PX) click(plane, place)
  }
  frame.addEventListener('mousedown', down, { capture: true, signal })
  frame.addEventListener('click', up, { signal })
  frame.addEventListener('mousemove', hint, { signal })
  frame.addEventListener('mouseleave', () => crosshairHint.setState({ grip: null }), { signal })
  return () => end.abort()
}

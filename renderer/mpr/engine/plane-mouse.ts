/**
 * What the left button does with the crosshairs and the loupe. The toolkit's own tools would start late: they first
 * wait whether a second press makes it a double click.
 */
import { createStore } from 'zustand/vanilla'
import { movedOnto } from '#shared/geometry/view-camera.ts'
import { distanceInView, turnInView, type Point } from '#shared/geometry/view-place.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { reportUsage } from '../../analytics/index.ts'
import { deselectAnnotations, drawingAt, selectedAnnotations, showLoupe, type Plane } from '../../imaging/index.ts'
import { debugLog, isPressSpent } from '../../ui/index.ts'
import { placeIn } from '../../volume-window/index.ts'
import { brightestPointAlongRay } from '../planes/brightest-point.ts'
import { gripAt, isInRing, type Grip } from '../planes/crosshair-lines.ts'
import { drawsInPlanes, shouldJumpOnClick } from '../planes/mpr-tools.ts'
import { crossingOf, PLANES } from '../planes/mpr-cameras.ts'
import { mprControls } from './controls.ts'
import { setMprCrosshairWorldCenter, turnOtherPlanes } from './crosshairs.ts'
import { crosshairIn } from './crosshairs-tool.ts'
import { MPR_VIEWPORT_IDS, mprView, planeViewport } from './mpr-view.ts'
import { shownVolume } from './mpr-planes.ts'

/** What a press would do where the pointer is now. The view shows it as a hint and as the cursor. */
export const crosshairHint = createStore<{ readonly grip: Grip['kind'] | null }>(() => ({ grip: null }))

/** A press that moves further than this is a drag and no click. */
const CLICK_PX = 3

/** A finger rests less still than a mouse. */
const TAP_PX = 10

/** How much further than a mouse a finger reaches. */
const FINGER_REACH = 1.5

const placeInPlane = (plane: Plane, event: Pick<MouseEvent, 'clientX' | 'clientY'>): Point => placeIn(planeViewport(plane)!.element, event)

/**
 * The crossing is not dragged beyond the edge of the view: the view would be panned after the crossing, and the
 * crossing would move on with the view.
 */
function keptInView(plane: Plane, [x, y]: Point): Point {
  const { clientWidth, clientHeight } = planeViewport(plane)!.element
  const kept = (at: number, size: number) => Math.max(1, Math.min(size - 1, at))
  return [kept(x, clientWidth), kept(y, clientHeight)]
}

const pointIn = (plane: Plane, place: Point) => planeViewport(plane)!.canvasToWorld([...place]) as Vector3

function gripIn(plane: Plane, place: Point, reach?: number): Grip | undefined {
  const crosshair = crosshairIn(plane)
  // Otherwise nothing could be measured where the planes cross.
  if (!crosshair || drawsInPlanes(mprControls.getState().tool) || drawingAt(MPR_VIEWPORT_IDS[plane], place)) return undefined
  return gripAt(place, crosshair.lines, crosshair.centre, reach)
}

/** Starts a drag and answers the function that takes each further place of the pointer. */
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
  // The pointer rarely hits a line exactly. The line is held at its nearest point, so that it does not jump to the pointer.
  const { cameras } = mprView.getState().view!
  const held = grip.kind === 'move' ? movedOnto(cameras[grip.plane], pointIn(plane, start)) : crossingOf(cameras)
  const [x, y] = planeViewport(plane)!.worldToCanvas([...held])
  const [right, down] = [x - start[0], y - start[1]]
  return (place) => setMprCrosshairWorldCenter(pointIn(plane, keptInView(plane, [place[0] + right, place[1] + down])), planes)
}

type Hold = { readonly move: (place: Point) => void; readonly end?: () => void }

const othersThan = (plane: Plane) => PLANES.filter((other) => other !== plane)

/**
 * What a press takes hold of. Answers undefined if the press belongs to one of the toolkit's own tools. With `stillPx`, nothing moves
 * before the hand has moved as far.
 */
function holdAt(plane: Plane, start: Point, grip: Grip | undefined, stillPx: number): Hold | undefined {
  const { tool } = mprControls.getState()
  if (!grip && tool === 'magnify') return showLoupe(planeViewport(plane)!.element, start)
  if (!grip && tool !== 'crosshairs') return undefined
  const begin = () => {
    if (!grip) setMprCrosshairWorldCenter(pointIn(plane, start), othersThan(plane))
    return takeHold(plane, grip ?? { kind: 'center' }, start)
  }
  let move = stillPx === 0 ? begin() : undefined
  return {
    move(place) {
      if (!move && distanceInView(place, start) < stillPx) return
      move ??= begin()
      move(place)
    },
  }
}

function keepHold(plane: Plane, { move, end }: Hold): void {
  const released = new AbortController()
  const { signal } = released
  const release = () => {
    released.abort()
    end?.()
  }
  // Another button may be pressed and released meanwhile.
  const follow = (event: MouseEvent) => (event.buttons & 1 ? move(placeInPlane(plane, event)) : release())
  window.addEventListener('mousemove', follow, { signal })
  window.addEventListener('mouseup', follow, { signal, capture: true })
  window.addEventListener('touchmove', ({ touches: [finger] }) => finger && move(placeInPlane(plane, finger)), { signal })
  // A second finger begins to zoom.
  for (const type of ['touchstart', 'touchend', 'touchcancel']) window.addEventListener(type, release, { signal, capture: true })
}

/** In a slab that shows the brightest points, moves the planes to the bright point seen at the place. */
function jumpToBrightest(plane: Plane, place: Point): void {
  const { slab, tool } = mprControls.getState()
  const { view } = mprView.getState()
  const volume = shownVolume()
  if (!view || !volume || !shouldJumpOnClick(slab, tool)) return
  const brightest = brightestPointAlongRay(volume, pointIn(plane, place), view.cameras[plane].normal, slab.thicknessMm)
  if (!brightest) return
  setMprCrosshairWorldCenter(brightest)
  reportUsage({ type: 'featureUsed', feature: 'mip_jump' })
  reportUsage({ type: 'featureResult', feature: 'mip', result: 'ok' })
}

type Press = { readonly place: Point; readonly grip: Grip | undefined }

function click(plane: Plane, place: Point, { grip }: Press): void {
  // The press may have held a single line, which moved only one plane. Beside a handle, it meant the handle.
  if (mprControls.getState().tool === 'crosshairs' && grip?.kind !== 'rotate') setMprCrosshairWorldCenter(pointIn(plane, place), othersThan(plane))
  try {
    jumpToBrightest(plane, place)
  } catch (error) {
    debugLog('mip-jump', 'click jump failed', String(error))
  }
}

/**
 * The listeners stand on `frame`, around the plane's element, so that they hear of a press before the toolkit. Answers
 * the function that removes them.
 */
export function followPlaneMouse(frame: HTMLElement, plane: Plane): () => void {
  const end = new AbortController()
  const { signal } = end
  /** The last press, unless it has closed a panel, or was on a drawing or in the ring of a handle. */
  let pressed: Press | undefined
  const isInView = ({ target }: Event) => planeViewport(plane)?.element.contains(target as Node) === true
  /** A hand that has moved and comes back has not clicked. */
  const noteWay = (at: Pick<MouseEvent, 'clientX' | 'clientY'>, stillPx: number) => {
    if (pressed && distanceInView(placeInPlane(plane, at), pressed.place) >= stillPx) pressed = undefined
  }
  const hint = (event: MouseEvent) => {
    noteWay(event, CLICK_PX)
    const grip = event.buttons === 0 && isInView(event) ? gripIn(plane, placeInPlane(plane, event))?.kind : undefined
    frame.dataset.grip = grip ?? ''
    crosshairHint.setState({ grip: grip ?? null })
  }
  const press = (event: Event, place: Point, isFinger: boolean) => {
    if (drawingAt(MPR_VIEWPORT_IDS[plane], place)) return
    deselectAnnotations(selectedAnnotations())
    const grip = gripIn(plane, place, isFinger ? FINGER_REACH : 1)
    if (!isPressSpent() && !isInRing(place, crosshairIn(plane)?.lines ?? [])) pressed = { place, grip }
    // A finger may be the first of two, which zoom. A press that has closed a panel moves the planes only if the hand moves.
    const hold = holdAt(plane, place, grip, isFinger ? TAP_PX : isPressSpent() ? CLICK_PX : 0)
    if (!hold) return
    event.stopPropagation()
    keepHold(plane, hold)
  }
  const release = (event: Event, at: Pick<MouseEvent, 'clientX' | 'clientY'>, stillPx: number) => {
    noteWay(at, stillPx)
    if (pressed && isInView(event)) click(plane, placeInPlane(plane, at), pressed)
  }
  const down = (event: MouseEvent) => {
    pressed = undefined
    crosshairHint.setState({ grip: null })
    if (event.button === 0 && isInView(event)) press(event, placeInPlane(plane, event), false)
  }
  const touch = (event: TouchEvent) => {
    pressed = undefined
    const [finger, another] = event.touches
    if (finger && !another && isInView(event)) press(event, placeInPlane(plane, finger), true)
  }
  frame.addEventListener('mousedown', down, { capture: true, signal })
  frame.addEventListener('touchstart', touch, { capture: true, passive: true, signal })
  frame.addEventListener('touchmove', ({ touches }) => noteWay(touches[0]!, TAP_PX), { passive: true, signal })
  frame.addEventListener('click', (event) => release(event, event, CLICK_PX), { signal })
  // No click follows a tap, since the toolkit would take it for a second press.
  frame.addEventListener('touchend', (event) => release(event, event.changedTouches[0]!, TAP_PX), { signal })
  frame.addEventListener('mousemove', hint, { signal })
  frame.addEventListener('mouseleave', () => crosshairHint.setState({ grip: null }), { signal })
  return () => end.abort()
}

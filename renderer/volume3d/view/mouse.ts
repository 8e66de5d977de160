/**
 * What the mouse does in the 3-D view. The left button follows the toolbar; the right one zooms, the middle one pans,
 * and the wheel zooms. One finger does what the left button does, and two zoom and pan.
 */
import { along, dot } from '#shared/geometry/vectors.ts'
import { pointBehind, type Point } from '#shared/geometry/view-place.ts'
import { placeIn } from '../../volume-window/index.ts'
import { beginCut } from '../scene/cut-steps.ts'
import { panned, rolled, rotated, zoomed } from '../scene/eye.ts'
import { isPictureHeld } from '../scene/show-volume.ts'
import { changeScene, cutPlaneOf, sceneNow, type PrimaryTool, type VolumeScene } from '../scene/volume-scene.ts'
import { drawArrow, holdArrow, openWords, type Words } from './arrow-mouse.ts'
import { drawLasso, lasso } from './lasso.ts'

/** A drag from the press until the button is released. Places are in pixels of the view. */
type Hold = { move(to: Point): void; end?(isCancelled: boolean): void }

/** How the scene changes when the pointer moves from one place to the next. */
type Move = (scene: VolumeScene, from: Point, to: Point) => Partial<VolumeScene>

/** The picture stays coarse for this long after a drag, since another drag often follows at once. */
const FINE_AFTER_MS = 90
const ZOOM_PER_PX = 0.006
const ZOOM_PER_WHEEL = 0.0015
/** A pinch on a touchpad comes as many small turns of the wheel with Ctrl. By this much the volume keeps to the fingers. */
const ZOOM_PER_PINCH = 0.01
const MOST_PINCHED = 50

const way = ([x, y]: Point, [toX, toY]: Point): Point => [toX - x, toY - y]

const zoom: Move = ({ eye, grid, size }, from, to) => ({ eye: zoomed(eye, Math.exp((to[1] - from[1]) * ZOOM_PER_PX), grid, size) })
const pan: Move = ({ eye, size }, from, to) => ({ eye: panned(eye, way(from, to), size) })
const rotate: Move = ({ eye, size }, from, to) => ({ eye: rotated(eye, way(from, to), size) })
const roll: Move = ({ eye, size }, from, to) => ({ eye: rolled(eye, from, to, size) })

/** The cutting plane moves only along its normal, wherever the hand goes. */
const pushPlane: Move = (scene, from, to) => {
  const { eye, size, cutPlane } = scene
  const { normal, origin } = cutPlaneOf(scene)
  const moved = along(pointBehind(eye, size, to), [-1, pointBehind(eye, size, from)])
  return { cutPlane: { ...cutPlane, origin: along(origin, [dot(moved, normal), normal]) } }
}

let resting: ReturnType<typeof setTimeout> | undefined

/** Tells the drawing thread that quick pictures are needed now, not fine ones. */
export function noteMoving(): void {
  clearTimeout(resting)
  if (sceneNow()?.isMoving === false) changeScene({ isMoving: true })
}

export function noteRest(): void {
  clearTimeout(resting)
  resting = setTimeout(() => changeScene({ isMoving: false }), FINE_AFTER_MS)
}

/** A drag that changes the scene with each movement. */
function holdScene(move: Move, start: Point, end?: Hold['end']): Hold {
  let last = start
  return {
    end,
    move(to) {
      const from = last
      last = to
      // A drag that began before the first picture starts to work when the picture comes.
      changeScene((scene) => (scene.isShown ? move(scene, from, to) : {}))
    },
  }
}

/** The same for the left button: the picture stays coarse until it is let go. */
function holdQuickly(move: Move, start: Point, finish?: Hold['end']): Hold {
  noteMoving()
  return holdScene(move, start, (isCancelled) => {
    noteRest()
    finish?.(isCancelled)
  })
}

type Fingers = readonly [Point, Point]

const spanOf = ([one, other]: Fingers) => Math.hypot(...way(one, other))
const middleOf = ([[x, y], [otherX, otherY]]: Fingers): Point => [(x + otherX) / 2, (y + otherY) / 2]

/** What lies under the two fingers stays under them. */
const pinch = (from: Fingers, to: Fingers) => changeScene(({ eye, grid, size }) => {
  const larger = zoomed(eye, spanOf(to) / Math.max(1, spanOf(from)), grid, size)
  const [x, y] = middleOf(from)
  const [middleX, middleY] = [size.width / 2, size.height / 2]
  const zoom = eye.height / larger.height
  return { eye: panned(larger, way([middleX + (x - middleX) * zoom, middleY + (y - middleY) * zoom], middleOf(to)), size) }
})

const MOVES: Readonly<Record<Exclude<PrimaryTool, 'scissors' | 'arrow'>, Move>> = { rotate, roll, pan, scalpel: pushPlane }

function wordsAt(view: HTMLElement, target: Element): Words | undefined {
  const words = target.closest<SVGTextElement>('[data-words]')
  if (!words) return undefined
  const { left, top, width, height } = words.getBoundingClientRect()
  return { arrowId: words.dataset.words!, middle: placeIn(view, { clientX: left + width / 2, clientY: top + height / 2 }) }
}

function holdLeft(scene: VolumeScene, at: Point, words?: Words): Hold | undefined {
  const { tool, isShown, isCropOn, cutting, cuts, cutPlane } = scene
  // While the volume is not on screen yet, the view can be moved, but nothing can be cut or drawn.
  if (!isShown && !(tool in MOVES)) return undefined
  // While everything comes back, the next loop can be drawn already.
  if (tool === 'scissors') return cutting === null || cuts.length === 0 ? drawLasso(at) : undefined
  const arrow = holdArrow(scene, at, words)
  if (arrow) return arrow
  if (tool === 'arrow') return drawArrow(scene, at)
  if (tool !== 'scalpel') return holdQuickly(MOVES[tool], at)
  // The crop box goes before the plane, which does not cut while the box is on.
  if (isCropOn) return holdQuickly(rotate, at)
  const finish = beginCut()
  changeScene({ cutPlane: { ...cutPlane, isCutting: true } })
  return holdQuickly(pushPlane, at, (isCancelled) => {
    if (isCancelled) changeScene({ cutPlane })
    finish()
  })
}

/** Answers the function that removes the listeners. */
export function followMouse(view: HTMLElement): () => void {
  const end = new AbortController()
  const { signal } = end
  let held: { readonly pointer: number; readonly hold: Hold } | undefined
  const letGo = (isCancelled: boolean) => {
    const before = held
    held = undefined
    before?.hold.end?.(isCancelled)
  }
  // Nobody would see what he does to the volume while its picture stands still.
  for (const type of ['pointerdown', 'pointermove', 'click', 'dblclick', 'wheel']) {
    view.addEventListener(type, (event) => isPictureHeld() && !(event.target as Element).closest('[data-prompt], button') && event.stopPropagation(), { capture: true, signal })
  }
  const fingers = new Map<number, Point>()
  const lift = ({ pointerId }: PointerEvent) => void (fingers.delete(pointerId) && fingers.size === 1 && noteRest())
  view.addEventListener('pointerdown', (event) => {
    const scene = sceneNow()
    if (event.pointerType === 'touch') fingers.set(event.pointerId, placeIn(view, event))
    if (fingers.size > 1) {
      // The first finger may have begun to cut.
      letGo(true)
      noteMoving()
      return
    }
    // Presses on a text prompt or beside it, on a button or on a handle belong to those.
    if (!scene || held || !(event.target instanceof Element) || event.target.closest('[data-prompt], button, [data-handle]')) return
    const at = placeIn(view, event)
    const hold = event.button === 2 ? holdScene(zoom, at) : event.button === 1 ? holdScene(pan, at) : event.button === 0 ? holdLeft(scene, at, wordsAt(view, event.target)) : undefined
    if (!hold) return
    event.preventDefault()
    view.setPointerCapture(event.pointerId)
    held = { pointer: event.pointerId, hold }
  }, { signal })
  view.addEventListener('pointermove', (event) => {
    if (!fingers.has(event.pointerId)) return
    const from = [...fingers.values()]
    fingers.set(event.pointerId, placeIn(view, event))
    if (fingers.size === 2) pinch(from as unknown as Fingers, [...fingers.values()] as unknown as Fingers)
  }, { signal })
  for (const type of ['pointerup', 'pointercancel'] as const) window.addEventListener(type, lift, { signal })
  view.addEventListener('pointermove', (event) => void (held?.pointer === event.pointerId && held.hold.move(placeIn(view, event))), { signal })
  view.addEventListener('pointerup', ({ pointerId }) => void (held?.pointer === pointerId && letGo(false)), { signal })
  for (const type of ['pointercancel', 'lostpointercapture'] as const) {
    view.addEventListener(type, ({ pointerId }) => void (held?.pointer === pointerId && letGo(true)), { signal })
  }
  window.addEventListener('blur', () => letGo(true), { signal })
  view.addEventListener('dblclick', (event) => {
    const scene = sceneNow()
    // The view captures the pointer, and so becomes the target of each click.
    const target = document.elementFromPoint(event.clientX, event.clientY)
    // Arrows can be held with all tools but this one.
    if (scene && scene.tool !== 'scissors' && target && !target.closest('[data-prompt], button, [data-handle]')) {
      openWords(scene, placeIn(view, event), wordsAt(view, target))
    }
  }, { signal })
  view.addEventListener('wheel', (event) => {
    event.preventDefault()
    // A loop is drawn over the picture, and would cut away something else than it was drawn around.
    if (lasso.getState().length > 0) return
    const isPinch = event.ctrlKey && Math.abs(event.deltaY) < MOST_PINCHED
    const zoomPerPx = isPinch ? ZOOM_PER_PINCH : ZOOM_PER_WHEEL
    changeScene(({ eye, grid, size }) => ({ eye: zoomed(eye, Math.exp(-event.deltaY * zoomPerPx), grid, size) }))
  }, { passive: false, signal })
  return () => {
    // Another volume may come while the hand is at work.
    letGo(true)
    clearTimeout(resting)
    end.abort()
  }
}

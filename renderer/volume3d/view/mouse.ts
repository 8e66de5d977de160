/** What the mouse does in the view: the left button as the toolbar says, the others and the wheel always the same. */
import { along, dot } from '#shared/geometry/vectors.ts'
import { pointBehind, type Point } from '#shared/geometry/view-place.ts'
import { placeIn } from '../../volume-window/index.ts'
import { panned, rolled, rotated, zoomed } from '../scene/eye.ts'
import { changeScene, cutPlaneOf, sceneNow, type PrimaryTool, type VolumeScene } from '../scene/volume-scene.ts'
import { drawArrow, holdArrow, type Words } from './arrow-mouse.ts'
import { drawLasso } from './lasso.ts'

/** What the hand holds until the button is let go. Places in px of the view. */
type Hold = { move(to: Point): void; end?(isCancelled: boolean): void }

/** Takes the hand's way from one place to the next. */
type Move = (scene: VolumeScene, from: Point, to: Point) => Partial<VolumeScene>

/** The picture stays coarse so long after the hand has let go: it often takes hold again. */
const FINE_AFTER_MS = 90
const ZOOM_PER_PX = 0.006
const ZOOM_PER_WHEEL = 0.0015

const way = ([x, y]: Point, [toX, toY]: Point): Point => [toX - x, toY - y]

const zoom: Move = ({ eye, grid, size }, from, to) => ({ eye: zoomed(eye, Math.exp((from[1] - to[1]) * ZOOM_PER_PX), grid, size) })
const pan: Move = ({ eye, size }, from, to) => ({ eye: panned(eye, way(from, to), size) })
const rotate: Move = ({ eye, size }, from, to) => ({ eye: rotated(eye, way(from, to), size) })
const roll: Move = ({ eye, size }, from, to) => ({ eye: rolled(eye, from, to, size) })

/** The plane only goes where its line leads. */
const pushPlane: Move = (scene, from, to) => {
  const { eye, size, cutPlane } = scene
  const { normal, origin } = cutPlaneOf(scene)
  const moved = along(pointBehind(eye, size, to), [-1, pointBehind(eye, size, from)])
  return { cutPlane: { ...cutPlane, origin: along(origin, [dot(moved, normal), normal]) } }
}

let resting: ReturnType<typeof setTimeout> | undefined

/** The picture is to be quick now. */
export function noteMoving(): void {
  clearTimeout(resting)
  if (sceneNow()?.isMoving === false) changeScene({ isMoving: true })
}

export function noteRest(): void {
  clearTimeout(resting)
  resting = setTimeout(() => changeScene({ isMoving: false }), FINE_AFTER_MS)
}

/** Something that changes the picture as long as it lasts. */
function holdScene(move: Move, start: Point): Hold {
  let last = start
  noteMoving()
  return {
    move(to) {
      const from = last
      last = to
      // A hand that was there before the first picture takes hold as soon as there is one.
      changeScene((scene) => (scene.isShown ? move(scene, from, to) : {}))
    },
    end: noteRest,
  }
}

const MOVES: Readonly<Record<Exclude<PrimaryTool, 'scissors' | 'arrow'>, Move>> = { rotate, roll, pan, scalpel: pushPlane }

function wordsAt(view: HTMLElement, target: Element): Words | undefined {
  const words = target.closest<SVGTextElement>('[data-words]')
  if (!words) return undefined
  const { left, top, width, height } = words.getBoundingClientRect()
  return { arrowId: words.dataset.words!, middle: placeIn(view, { clientX: left + width / 2, clientY: top + height / 2 }) }
}

function holdLeft(scene: VolumeScene, at: Point, words?: Words): Hold | undefined {
  const { tool, isShown, isCropOn, cutting, cutPlane } = scene
  // There is nothing yet to draw on.
  if (!isShown && !(tool in MOVES)) return undefined
  if (tool === 'scissors') return cutting === null ? drawLasso(at) : undefined
  const arrow = holdArrow(scene, at, words)
  if (arrow) return arrow
  // Beside the handles of the box, the hand turns the volume.
  if (isCropOn) return holdScene(rotate, at)
  if (tool === 'arrow') return drawArrow(scene, at)
  if (tool === 'scalpel' && !cutPlane.isCutting) changeScene({ cutPlane: { ...cutPlane, isCutting: true } })
  return holdScene(MOVES[tool], at)
}

/** Answers the function that ends it. */
export function followMouse(view: HTMLElement): () => void {
  const end = new AbortController()
  const { signal } = end
  let held: { readonly pointer: number; readonly hold: Hold } | undefined
  const letGo = (isCancelled: boolean) => {
    const before = held
    held = undefined
    before?.hold.end?.(isCancelled)
  }
  view.addEventListener('pointerdown', (event) => {
    const scene = sceneNow()
    // A question over the picture, or a handle, has presses of its own.
    if (!scene || held || !(event.target instanceof Element) || event.target.closest('form, button, [data-handle]')) return
    const at = placeIn(view, event)
    const hold = event.button === 2 ? holdScene(zoom, at) : event.button === 1 ? holdScene(pan, at) : event.button === 0 ? holdLeft(scene, at, wordsAt(view, event.target)) : undefined
    if (!hold) return
    event.preventDefault()
    view.setPointerCapture(event.pointerId)
    held = { pointer: event.pointerId, hold }
  }, { signal })
  view.addEventListener('pointermove', (event) => void (held?.pointer === event.pointerId && held.hold.move(placeIn(view, event))), { signal })
  view.addEventListener('pointerup', ({ pointerId }) => void (held?.pointer === pointerId && letGo(false)), { signal })
  for (const type of ['pointercancel', 'lostpointercapture'] as const) {
    view.addEventListener(type, ({ pointerId }) => void (held?.pointer === pointerId && letGo(true)), { signal })
  }
  window.addEventListener('blur', () => letGo(true), { signal })
  view.addEventListener('wheel', (event) => {
    event.preventDefault()
    noteMoving()
    changeScene(({ eye, grid, size }) => ({ eye: zoomed(eye, Math.exp(-event.deltaY * ZOOM_PER_WHEEL), grid, size) }))
    noteRest()
  }, { passive: false, signal })
  return () => {
    clearTimeout(resting)
    end.abort()
  }
}

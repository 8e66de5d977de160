/** What the mouse does in the view: the left button as the toolbar says, the others and the wheel always the same. */
import { panned, rolled, rotated, zoomed, type Point } from '../scene/eye.ts'
import { changeScene, sceneNow, type PrimaryTool, type VolumeScene } from '../scene/volume-scene.ts'

/** Takes the hand's way from one place to the next, in px of the view. */
type Move = (scene: VolumeScene, from: Point, to: Point) => Partial<VolumeScene>

/** The picture stays coarse so long after the hand has let go: it often takes hold again. */
const FINE_AFTER_MS = 90
const ZOOM_PER_PX = 0.006
const ZOOM_PER_WHEEL = 0.0015

const way = ([x, y]: Point, [toX, toY]: Point): Point => [toX - x, toY - y]

const zoom: Move = ({ eye, grid, size }, from, to) => ({ eye: zoomed(eye, Math.exp((from[1] - to[1]) * ZOOM_PER_PX), grid, size) })
const pan: Move = ({ eye, size }, from, to) => ({ eye: panned(eye, way(from, to), size) })
const rotate: Move = ({ eye, grid, size }, from, to) => ({ eye: rotated(eye, way(from, to), grid, size) })
const roll: Move = ({ eye, size }, from, to) => ({ eye: rolled(eye, from, to, size) })

const LEFT: Readonly<Partial<Record<PrimaryTool, Move>>> = { rotate, roll, pan }

export const placeIn = (element: HTMLElement, { clientX, clientY }: MouseEvent): Point => {
  const { left, top } = element.getBoundingClientRect()
  return [clientX - left - element.clientLeft, clientY - top - element.clientTop]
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

/** Answers the function that ends it. */
export function followMouse(view: HTMLElement): () => void {
  const end = new AbortController()
  const { signal } = end
  let held: { readonly pointer: number; readonly move: Move; at: Point } | undefined
  const letGo = () => {
    if (held) noteRest()
    held = undefined
  }
  view.addEventListener('pointerdown', (event) => {
    const scene = sceneNow()
    const move = event.button === 2 ? zoom : event.button === 1 ? pan : scene && LEFT[scene.tool]
    if (!scene || !move || held) return
    event.preventDefault()
    view.setPointerCapture(event.pointerId)
    held = { pointer: event.pointerId, move, at: placeIn(view, event) }
    noteMoving()
  }, { signal })
  view.addEventListener('pointermove', (event) => {
    if (held?.pointer !== event.pointerId) return
    const { move, at } = held
    const to = placeIn(view, event)
    held.at = to
    changeScene((scene) => move(scene, at, to))
  }, { signal })
  for (const type of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
    view.addEventListener(type, ({ pointerId }) => held?.pointer === pointerId && letGo(), { signal })
  }
  window.addEventListener('blur', letGo, { signal })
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

/**
 * What the left button does on the image of a cell while something is to be drawn there. Wheel and other buttons stay
 * with the cell's own tools.
 */
import type { Point2 } from '#shared/volume-records.ts'
import { withPolygon } from '../../../workers/lesions/drawing/draw.ts'
import type { Change } from '../../../workers/lesions/drawing/spans.ts'
import { stackView } from '../../imaging/index.ts'
import { pushEscape } from '../../ui/index.ts'
import { cellLesions, changeHand } from '../lesions/cell-lesions.ts'
import { editLesion, withRegion } from '../lesions/edit-lesion.ts'
import { activeLesion } from '../lesions/lesion-list.ts'
import { startEdgeSnap, type EdgeSnap } from './edge-snap.ts'
import { brushGesture, lineEndGesture, penGesture, type Gesture } from './gestures.ts'
import { acceptGhosts } from './ghosts.ts'
import styles from './draw.module.css'
import { openPath, type Shape } from './lesion-shapes.ts'
import { placeAt, type Place } from './place.ts'

/** In px: a hand that clicks is not quite still. */
const STILL_PX = 4
/** Around the first point of an outline, where a click closes it. */
const CLOSE_PX = 10
const DOUBLE_CLICK_MS = 400

export type HandOnImage = {
  /** What is begun and belongs to this image. */
  draft(uid: string): readonly Shape[]
  /** Where the brush is, in px of the page, and what it would do. */
  brush(): { readonly at: Pointer; readonly diameterMm: number; readonly change: Change } | undefined
  stop(): void
}

type Pointer = Pick<PointerEvent, 'clientX' | 'clientY'>
type Press = { readonly at: Pointer; readonly time: number }

const distance = (a: Pointer, b: Pointer) => Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY)

export function followHand(viewportId: string, element: HTMLElement, redraw: () => void): HandOnImage {
  const cell = cellLesions(viewportId)
  const end = new AbortController()
  let gesture: Gesture | undefined
  /** On a ghost: drawing begins once the pointer moves, and without that the ghost is accepted. */
  let onGhost: { readonly press: Press; readonly begin: () => Gesture | undefined; readonly place: Place } | undefined
  let snap: EdgeSnap | undefined
  /** Drawn from press to release, or from click to click. */
  let line: { readonly from: Place; to: Point2; readonly presses: number } | undefined
  let lastPress: Press | undefined
  let pointer: Pointer | undefined
  let isCtrlHeld = false
  let forgetEscape = () => {}

  const target = () => {
    const { id, color } = activeLesion(cell.getState())
    return { viewportId, lesionId: id, color }
  }
  const change = (): Change => {
    const { hand } = cell.getState()
    return isCtrlHeld || hand[hand.mode === 'brush' ? 'brush' : 'pen'] === 'take' ? 'take' : 'add'
  }
  const noteKeys = ({ ctrlKey, metaKey }: { readonly ctrlKey: boolean; readonly metaKey: boolean }) => {
    const isHeld = ctrlKey || metaKey
    if (isHeld === isCtrlHeld) return
    isCtrlHeld = isHeld
    redraw()
  }

  /** Nothing begun is left but what is drawn already. */
  const drop = () => {
    forgetEscape()
    forgetEscape = () => {}
    snap = line = undefined
    redraw()
  }
  const hold = () => {
    forgetEscape()
    forgetEscape = pushEscape(drop)
  }

  const clickEdge = (place: Place, press: Press) => {
    if (snap?.place.uid !== place.uid) {
      snap = startEdgeSnap(viewportId, place, redraw)
      return hold()
    }
    const isDouble = lastPress && press.time - lastPress.time < DOUBLE_CLICK_MS && distance(press.at, lastPress.at) < STILL_PX
    const first = stackView(viewportId)?.placeOfPixel(...snap.first())
    const { left, top } = element.getBoundingClientRect()
    const isFirst = first && distance(press.at, { clientX: left + first[0], clientY: top + first[1] }) < CLOSE_PX
    if (!isDouble && !isFirst) return snap.click(place.at)
    const outline = snap.close()
    drop()
    editLesion(viewportId, target().lesionId, (drawing) =>
      withRegion(drawing, place.uid, withPolygon(drawing.regions.get(place.uid), outline, 'add', place.image)))
  }

  const finishLine = () => {
    const { draws } = cell.getState().hand
    if (!line || (draws !== 'a' && draws !== 'b')) return
    const drawn = { image: line.from.uid, from: line.from.at, to: line.to }
    drop()
    editLesion(viewportId, target().lesionId, (drawing) => ({ ...drawing, lines: { ...drawing.lines, [draws]: drawn } }))
    changeHand(cell, { draws: null })
  }

  const begin = (place: Place): Gesture | undefined => {
    const { draws, mode, brushMm } = cell.getState().hand
    if (draws !== 'outline') return undefined
    return mode === 'brush' ? brushGesture(target(), place, brushMm, change()) : penGesture(target(), place)
  }

  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    noteKeys(event)
    const { draws, mode } = cell.getState().hand
    const taken = (event.target as Element).closest('[data-takes]')?.getAttribute('data-takes')
    const place = placeAt(viewportId, event)
    if (!place || (!draws && !taken)) return
    const now: Press = { at: event, time: event.timeStamp }
    const isClicking = draws === 'a' || draws === 'b' || (draws === 'outline' && mode === 'edgeSnap')
    if (taken === 'ghost' && !isClicking) onGhost = { press: now, place, begin: () => begin(place) }
    // Then the browser sends no mouse events, which are what the tools listen to.
    if (draws || taken !== 'ghost') {
      event.preventDefault()
      element.setPointerCapture(event.pointerId)
    }
    if (draws === 'outline' && mode === 'edgeSnap') clickEdge(place, now)
    else if (isClicking) line = line?.from.uid === place.uid ? { ...line, to: place.at, presses: 2 } : { from: place, to: place.at, presses: 1 }
    else if (taken && taken !== 'ghost') gesture = lineEndGesture(target(), taken[0] as 'a' | 'b', taken.slice(2) as 'from' | 'to', place)
    else if (!onGhost) gesture = begin(place)
    if (line) hold()
    lastPress = now
    redraw()
  }

  const move = (event: PointerEvent) => {
    pointer = event
    noteKeys(event)
    if (onGhost && distance(event, onGhost.press.at) >= STILL_PX) {
      gesture = onGhost.begin()
      onGhost = undefined
    }
    const { hand } = cell.getState()
    if (!gesture && !snap && !line) return hand.draws && hand.mode === 'brush' ? redraw() : undefined
    gesture?.move(event.getCoalescedEvents().flatMap((each) => placeAt(viewportId, each) ?? []), change())
    const place = placeAt(viewportId, event)
    if (place && place.uid === snap?.place.uid) snap.aim(place.at)
    if (place && line && place.uid === line.from.uid) line.to = place.at
    redraw()
  }

  const finish = () => {
    gesture?.finish(change())
    gesture = onGhost = undefined
    redraw()
  }

  const release = (event: PointerEvent) => {
    if (event.button !== 0) return
    if (onGhost) void acceptGhosts(viewportId, target().lesionId, onGhost.place.uid)
    if (line && lastPress && (line.presses === 2 || distance(event, lastPress.at) >= STILL_PX)) finishLine()
    finish()
  }

  const options = { capture: true, signal: end.signal }
  element.addEventListener('pointerdown', press, options)
  element.addEventListener('pointermove', move, options)
  element.addEventListener('pointerup', release, options)
  element.addEventListener('lostpointercapture', finish, options)
  element.addEventListener('pointerleave', () => {
    pointer = undefined
    redraw()
  }, { signal: end.signal })
  window.addEventListener('blur', finish, options)
  window.addEventListener('keydown', noteKeys, options)
  window.addEventListener('keyup', noteKeys, options)

  const showCursor = () => {
    const { draws, mode } = cell.getState().hand
    element.classList.toggle(styles.draws!, draws !== null)
    element.classList.toggle(styles.paints!, draws === 'outline' && mode === 'brush')
  }
  showCursor()
  const unfollow = cell.subscribe((now, before) => {
    if (now.hand === before.hand && now.activeId === before.activeId) return
    showCursor()
    const isSame = now.hand.draws === before.hand.draws && now.hand.mode === before.hand.mode && now.activeId === before.activeId
    if (isSame) return
    finish()
    drop()
    // The line was asked for on the lesion from before.
    if (now.activeId !== before.activeId && now.hand.draws !== 'outline') changeHand(cell, { draws: null })
  })

  return {
    draft(uid) {
      const { color } = target()
      if (snap?.place.uid === uid) return snap.draft(color)
      if (line?.from.uid === uid) return [{ path: openPath([line.from.at, line.to]), look: { fill: 'none', stroke: color, 'stroke-width': 2 } }]
      return gesture?.uid === uid ? (gesture.draft?.(change()) ?? []) : []
    },
    brush() {
      const { draws, mode, brushMm } = cell.getState().hand
      return pointer && draws === 'outline' && mode === 'brush' ? { at: pointer, diameterMm: brushMm, change: change() } : undefined
    },
    stop() {
      finish()
      drop()
      end.abort()
      unfollow()
      element.classList.remove(styles.draws!, styles.paints!)
    },
  }
}

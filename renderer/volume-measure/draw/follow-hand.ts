/**
 * What the left button does on the image of a cell while something is to be drawn there. Wheel and other buttons stay
 * with the cell's own tools.
 */
import type { Change } from '../../../workers/lesions/drawing/spans.ts'
import { endAll, pushEscape } from '../../ui/index.ts'
import { activeLesion, type LesionList } from '../../lesions/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'
import styles from './draw.module.css'
import { edgeSnap } from './edge-snap.ts'
import { acceptGhosts } from './ghosts.ts'
import type { Shape } from './lesion-shapes.ts'
import { movedLineEnd, newLine } from './lines.ts'
import { layPenDown, penIn } from './pen.ts'
import { placeAt, type Place } from './place.ts'
import { brushStroke, penStroke } from './strokes.ts'
import type { Target, Work } from './work.ts'

/** In px: a hand that clicks is not quite still. */
const STILL_PX = 4

type Pointer = Pick<PointerEvent, 'clientX' | 'clientY'>

export type HandOnImage = {
  /** What is begun and belongs to this image. */
  draft(uid: string): readonly Shape[]
  /** Where the brush is, in px of the page, and what it would do. */
  brush(): { readonly at: Pointer; readonly diameterMm: number; readonly change: Change } | undefined
  stop(): void
}

/** A click keeps what was filled in; a hand that moves on draws as it does anywhere else. */
function ghostPress({ cell, lesionId }: Target, { uid }: Place, begin: () => Work | undefined): Work {
  let drawing: Work | undefined
  return {
    uid,
    move(places, change) {
      drawing ??= begin()
      drawing?.move(places, change)
    },
    release(change, isClick) {
      if (isClick) void acceptGhosts(cell, lesionId, uid)
      return drawing?.release(change, isClick) ?? true
    },
    undo: () => drawing?.undo() ?? false,
    draft: (change) => drawing?.draft?.(change) ?? [],
  }
}

/** An outline on a lesion that is measured by its diameters would take their place. */
function purposeOf(list: LesionList): string {
  const { id, method } = activeLesion(list)
  return `${id} ${method === 'auto' ? 'slice' : method}`
}

export function followHand(cell: MeasuredCell, element: HTMLElement, redraw: () => void): HandOnImage {
  const end = new AbortController()
  let work: Work | undefined
  /** Where the button went down, until it is let go. */
  let held: { readonly at: Pointer; hasMoved: boolean } | undefined
  let pointer: Pointer | undefined
  let isCtrlHeld = false
  let forgetEscape = () => {}

  const change = (): Change => {
    const { mode, pen, brush } = cell.lesions.getState().hand
    return isCtrlHeld || (mode === 'brush' ? brush : pen) === 'take' ? 'take' : 'add'
  }

  const begin = (place: Place, taken: string | null | undefined, time: number): Work | undefined => {
    const { hand: { mode, brushMm }, ...list } = cell.lesions.getState()
    const draws = penIn(cell)
    const { id, color } = activeLesion(list)
    const target: Target = { cell, lesionId: id, color }
    if (draws === 'a' || draws === 'b') return newLine(target, draws, place)
    if (draws === 'outline' && mode === 'edgeSnap') return edgeSnap(target, place, time, redraw)
    if (taken === 'ghost') return ghostPress(target, place, () => begin(place, undefined, time))
    if (taken) return movedLineEnd(target, taken[0] as 'a' | 'b', taken.slice(2) as 'from' | 'to', place)
    if (!draws) return undefined
    return mode === 'brush' ? brushStroke(target, place, brushMm, change()) : penStroke(target, place)
  }

  /** What is drawn by now stays. */
  const drop = () => {
    forgetEscape()
    work = held = undefined
    redraw()
  }

  const cancel = () => {
    while (work?.undo());
    drop()
  }

  /** Otherwise it would take back what was drawn before, beneath the user's hand. */
  const undo = (event: KeyboardEvent) => {
    if (!work || !(event.ctrlKey || event.metaKey) || event.shiftKey || event.key.toLowerCase() !== 'z') return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (work.undo()) redraw()
    else drop()
  }

  const noteKeys = ({ ctrlKey, metaKey }: { readonly ctrlKey: boolean; readonly metaKey: boolean }) => {
    const isHeld = ctrlKey || metaKey
    if (isHeld === isCtrlHeld) return
    isCtrlHeld = isHeld
    redraw()
  }

  const press = (event: PointerEvent) => {
    const place = event.button === 0 ? placeAt(cell, event) : undefined
    if (!place) return
    noteKeys(event)
    const taken = (event.target as Element).closest('[data-takes]')?.getAttribute('data-takes')
    const isNext = work?.press !== undefined && work.uid === place.uid
    if (isNext && work!.press!(place, event.timeStamp)) drop()
    else if (!isNext) {
      drop()
      work = begin(place, taken, event.timeStamp)
      if (!work) return
      forgetEscape = pushEscape(cancel)
    }
    held = { at: event, hasMoved: false }
    // With an empty hand, the cell's own tool may mean to go on from a ghost.
    if (penIn(cell) || taken !== 'ghost') {
      // Then the browser sends no mouse events, which are what the tools listen to.
      event.preventDefault()
      element.setPointerCapture(event.pointerId)
    }
    redraw()
  }

  const move = (event: PointerEvent) => {
    pointer = event
    noteKeys(event)
    if (held && !held.hasMoved) held.hasMoved = Math.hypot(event.clientX - held.at.clientX, event.clientY - held.at.clientY) >= STILL_PX
    if (!held || held.hasMoved) work?.move(event.getCoalescedEvents().flatMap((each) => placeAt(cell, each) ?? []), change())
    if (work || penIn(cell)) redraw()
  }

  /** Let go, or torn away from the user: either way, what he has done counts. */
  const release = () => {
    if (!held) return
    const isClick = !held.hasMoved
    held = undefined
    if (work?.release(change(), isClick)) drop()
  }

  const options = { capture: true, signal: end.signal }
  element.addEventListener('pointerdown', press, options)
  element.addEventListener('pointermove', move, options)
  element.addEventListener('pointerup', (event) => event.button === 0 && release(), options)
  element.addEventListener('lostpointercapture', release, options)
  element.addEventListener('pointerleave', () => {
    pointer = undefined
    redraw()
  }, { signal: end.signal })
  window.addEventListener('blur', release, options)
  window.addEventListener('keydown', undo, options)
  window.addEventListener('keydown', noteKeys, options)
  window.addEventListener('keyup', noteKeys, options)

  const intent = () => ({ draws: penIn(cell), mode: cell.lesions.getState().hand.mode, purpose: purposeOf(cell.lesions.getState()) })
  const showCursor = () => {
    const { draws, mode } = intent()
    element.classList.toggle(styles.draws!, draws !== null)
    element.classList.toggle(styles.paints!, draws === 'outline' && mode === 'brush')
  }
  showCursor()
  let followed = intent()
  const follow = () => {
    const [now, before] = [intent(), followed]
    followed = now
    const isForAnother = now.purpose !== before.purpose
    if (now.draws === before.draws && now.mode === before.mode && !isForAnother) return
    showCursor()
    release()
    drop()
    if (isForAnother) layPenDown(cell)
  }
  const unfollow = endAll([cell.lesions.subscribe(follow), cell.tools.activeTool.subscribe(follow)])

  return {
    draft: (uid) => (work?.uid === uid ? (work.draft?.(change()) ?? []) : []),
    brush() {
      const { mode, brushMm } = cell.lesions.getState().hand
      return pointer && penIn(cell) === 'outline' && mode === 'brush' ? { at: pointer, diameterMm: brushMm, change: change() } : undefined
    },
    stop() {
      release()
      drop()
      end.abort()
      unfollow()
      element.classList.remove(styles.draws!, styles.paints!)
    },
  }
}

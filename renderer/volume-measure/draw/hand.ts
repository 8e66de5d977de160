/**
 * What the left button does on the image of a cell while something is to be drawn there. Wheel and other buttons stay
 * with the cell's own tools.
 */
import type { Change } from '../../../workers/lesions/drawing/spans.ts'
import { pushEscape } from '../../ui/index.ts'
import { cellLesions, changeHand, type CellLesions } from '../lesions/cell-lesions.ts'
import { activeLesion } from '../lesions/lesion-list.ts'
import styles from './draw.module.css'
import { edgeSnap } from './edge-snap.ts'
import { acceptGhosts } from './ghosts.ts'
import type { Shape } from './lesion-shapes.ts'
import { movedLineEnd, newLine } from './lines.ts'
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
function ghostPress({ viewportId, lesionId }: Target, { uid }: Place, begin: () => Work | undefined): Work {
  let drawing: Work | undefined
  return {
    uid,
    move(places, change) {
      drawing ??= begin()
      drawing?.move(places, change)
    },
    release(change, isClick) {
      if (isClick) void acceptGhosts(viewportId, lesionId, uid)
      return drawing?.release(change, isClick) ?? true
    },
    undo: () => drawing?.undo() ?? false,
    draft: (change) => drawing?.draft?.(change) ?? [],
  }
}

/** An outline on a lesion that is measured by its diameters would take their place. */
function purposeOf(cell: CellLesions): string {
  const { id, method } = activeLesion(cell)
  return `${id} ${method === 'auto' ? 'slice' : method}`
}

export function followHand(viewportId: string, element: HTMLElement, redraw: () => void): HandOnImage {
  const cell = cellLesions(viewportId)
  const end = new AbortController()
  let work: Work | undefined
  /** Where the button went down, until it is let go. */
  let held: { readonly at: Pointer; hasMoved: boolean } | undefined
  let pointer: Pointer | undefined
  let isCtrlHeld = false
  let forgetEscape = () => {}

  const change = (): Change => {
    const { mode, pen, brush } = cell.getState().hand
    return isCtrlHeld || (mode === 'brush' ? brush : pen) === 'take' ? 'take' : 'add'
  }

  const begin = (place: Place, taken: string | null | undefined, time: number): Work | undefined => {
    const { hand: { draws, mode, brushMm }, ...list } = cell.getState()
    const { id, color } = activeLesion(list)
    const target: Target = { viewportId, lesionId: id, color }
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
    const place = event.button === 0 ? placeAt(viewportId, event) : undefined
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
    if (cell.getState().hand.draws || taken !== 'ghost') {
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
    if (!held || held.hasMoved) work?.move(event.getCoalescedEvents().flatMap((each) => placeAt(viewportId, each) ?? []), change())
    if (work || cell.getState().hand.draws) redraw()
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

  const showCursor = () => {
    const { draws, mode } = cell.getState().hand
    element.classList.toggle(styles.draws!, draws !== null)
    element.classList.toggle(styles.paints!, draws === 'outline' && mode === 'brush')
  }
  showCursor()
  const unfollow = cell.subscribe((now, before) => {
    const isForAnother = purposeOf(now) !== purposeOf(before)
    if (now.hand === before.hand && !isForAnother) return
    showCursor()
    if (now.hand.draws === before.hand.draws && now.hand.mode === before.hand.mode && !isForAnother) return
    release()
    drop()
    if (isForAnother) changeHand(cell, { draws: null })
  })

  return {
    draft: (uid) => (work?.uid === uid ? (work.draft?.(change()) ?? []) : []),
    brush() {
      const { draws, mode, brushMm } = cell.getState().hand
      return pointer && draws === 'outline' && mode === 'brush' ? { at: pointer, diameterMm: brushMm, change: change() } : undefined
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

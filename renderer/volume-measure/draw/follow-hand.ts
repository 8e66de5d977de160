/** Draws lesions with the left mouse button. The wheel and the other buttons stay with the usual tools of the cell. */
import type { Change } from '../../../workers/lesions/drawing/spans.ts'
import { pushEscape } from '../../ui/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'
import { beginWork } from './begin-work.ts'
import { followPen } from './follow-pen.ts'
import type { Shape } from './lesion-shapes.ts'
import { penIn } from './pen.ts'
import { placeAt } from './place.ts'
import type { Work } from './work.ts'

/** The pointer may move this far during a click, since no hand is quite still. */
const STILL_PX = 4

type Pointer = Pick<PointerEvent, 'clientX' | 'clientY'>

export type HandOnImage = {
  /** What has been drawn on this image but is not part of the lesion yet. */
  draft(uid: string): readonly Shape[]
  /** The position of the brush in the page and what it would do. Undefined while another tool is chosen. */
  brush(): { readonly at: Pointer; readonly diameterMm: number; readonly change: Change } | undefined
  stop(): void
}

export function followHand(cell: MeasuredCell, element: HTMLElement, redraw: () => void): HandOnImage {
  const end = new AbortController()
  let work: Work | undefined
  /** Where the button was pressed. Undefined while it is up. */
  let held: { readonly at: Pointer; hasMoved: boolean } | undefined
  let pointer: Pointer | undefined
  let isCtrlHeld = false
  let forgetEscape = () => {}

  const change = (): Change => {
    const { mode, pen, brush } = cell.lesions.getState().hand
    return isCtrlHeld || (mode === 'brush' ? brush : pen) === 'take' ? 'take' : 'add'
  }

  /** Ends the work. What it has already added to the lesion stays. */
  const drop = () => {
    forgetEscape()
    work = held = undefined
    redraw()
  }

  const cancel = () => {
    while (work?.undo());
    drop()
  }

  /**
   * While something is being drawn, Ctrl+Z takes back the latest part of it. The usual undo would take back an older
   * drawing.
   */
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
      work = beginWork(cell, { place, taken, time: event.timeStamp, change, redraw })
      if (!work) return
      forgetEscape = pushEscape(cancel)
    }
    held = { at: event, hasMoved: false }
    // Without a pen, the press also belongs to the usual tool of the cell, which may be dragged from an outline that
    // was filled in.
    if (penIn(cell) || taken !== 'ghost') {
      // After this the browser sends no mouse events, and the tools of the cell listen only to these.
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

  /** Ends a press. This also happens when the window loses the pointer, and what was drawn until then counts. */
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

  const unfollow = followPen(cell, element, () => {
    release()
    drop()
  })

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
    },
  }
}

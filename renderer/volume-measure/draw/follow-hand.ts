/** Draws lesions with the left mouse button. The wheel and the other buttons stay with the usual tools of the cell. */
import type { Change } from '../../../workers/lesions/drawing/spans.ts'
import { takePress } from '../../imaging/index.ts'
import { isPressSpent } from '../../ui/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'
import { beginWork } from './begin-work.ts'
import { DOUBLE_CLICK_MS } from './edge-snap.ts'
import { followPen } from './follow-pen.ts'
import type { Shape } from './lesion-shapes.ts'
import { penIn } from './pen.ts'
import { placeAt } from './place.ts'
import { createWorkInHand } from './work-in-hand.ts'

/** The pointer may move this far during a click, since no hand is quite still. */
const STILL_PX = 4

type Pointer = Pick<PointerEvent, 'clientX' | 'clientY'>

const areClose = (one: Pointer, other: Pointer) => Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) < STILL_PX

export type HandOnImage = {
  /** What has been drawn on this image but is not part of the lesion yet. */
  draft(uid: string): readonly Shape[]
  /** The position of the brush in the page and what it would do. Undefined while another tool is chosen. */
  brush(): { readonly at: Pointer; readonly diameterMm: number; readonly change: Change } | undefined
  stop(): void
}

export function followHand(cell: MeasuredCell, element: HTMLElement, redraw: () => void): HandOnImage {
  const end = new AbortController()
  const work = createWorkInHand(redraw)
  /** Where the button was pressed. Undefined while it is up. */
  let held: { readonly at: PointerEvent; hasMoved: boolean } | undefined
  let pointer: Pointer | undefined
  let isCtrlHeld = false
  /** The press that closed an outline made of clicks. */
  let closing: PointerEvent | undefined
  /** Many people close such an outline with a double click on its first point. The second press must not begin another one. */
  const isDoubled = (event: PointerEvent) => closing !== undefined && event.timeStamp - closing.timeStamp < DOUBLE_CLICK_MS && areClose(event, closing)

  const change = (): Change => {
    const { mode, pen, brush } = cell.lesions.getState().hand
    return isCtrlHeld || (mode === 'brush' ? brush : pen) === 'take' ? 'take' : 'add'
  }

  const noteKeys = ({ ctrlKey, metaKey }: { readonly ctrlKey: boolean; readonly metaKey: boolean }) => {
    const isHeld = ctrlKey || metaKey
    if (isHeld === isCtrlHeld) return
    isCtrlHeld = isHeld
    redraw()
  }

  const takeBack = () => {
    if (held) work.takeBack()
    held = undefined
  }

  /** Whether another pointer draws, such as a pen beside which the palm lies. */
  const isBeside = ({ pointerId }: PointerEvent) => held !== undefined && held.at.pointerId !== pointerId

  const press = (event: PointerEvent) => {
    if (held && held.at.pointerType !== event.pointerType) {
      if (event.pointerType === 'touch') return takePress(event, element)
      // The palm came first.
      takeBack()
    }
    // Two fingers zoom. The first of them may have begun to draw.
    if (!event.isPrimary) return takeBack()
    const place = event.button === 0 ? placeAt(cell, event) : undefined
    if (!place) return
    noteKeys(event)
    const taken = (event.target as Element).closest('[data-takes]')?.getAttribute('data-takes')
    const begun = work.now()
    const isNext = begun?.press !== undefined && begun.uid === place.uid
    // The user may have scrolled unawares, and an outline of many clicks must not be lost with the next one.
    if (!isNext && begun?.leadBack?.()) return takePress(event, element)
    if (isNext && begun.press!(place, event.timeStamp)) {
      work.drop()
      closing = event
    } else if (!isNext && !isDoubled(event)) {
      work.drop()
      const next = beginWork(cell, { place, taken, time: event.timeStamp, change, redraw })
      if (!next) return
      work.begin(next)
    }
    held = { at: event, hasMoved: false }
    // Without a pen, the press also belongs to the usual tool of the cell, which may be dragged from an outline that
    // was filled in.
    if (penIn(cell) || taken !== 'ghost') takePress(event, element)
    redraw()
  }

  const move = (event: PointerEvent) => {
    if (isBeside(event)) return
    pointer = event
    noteKeys(event)
    if (held && !held.hasMoved) held.hasMoved = !areClose(event, held.at)
    if (!held || held.hasMoved) work.now()?.move(event.getCoalescedEvents().flatMap((each) => placeAt(cell, each) ?? []), change())
    if (work.now() || penIn(cell)) redraw()
  }

  /** Ends a press. This also happens when the window loses the pointer, and what was drawn until then counts. */
  const release = () => {
    if (!held) return
    const isClick = !held.hasMoved
    // A finger also taps to point at something, or to clear the panel away. The next drag would draw from there.
    const beginsNothing = isClick && held.at.pointerType === 'touch' && ['a', 'b'].includes(penIn(cell) ?? '')
    held = undefined
    // A click that has only chosen the cell or closed a panel would begin a line, which then follows the pointer.
    if (isClick && isPressSpent()) return work.takeBack()
    if (work.now()?.release(change(), isClick) || beginsNothing) work.drop()
  }

  const options = { capture: true, signal: end.signal }
  element.addEventListener('pointerdown', press, options)
  element.addEventListener('pointermove', move, options)
  element.addEventListener('pointerup', (event) => event.button === 0 && !isBeside(event) && release(), options)
  // The system takes back what turns out to be a palm beside a pen.
  element.addEventListener('pointercancel', (event) => isBeside(event) || takeBack(), options)
  element.addEventListener('lostpointercapture', (event) => isBeside(event) || release(), options)
  element.addEventListener('pointerleave', () => {
    pointer = undefined
    redraw()
  }, { signal: end.signal })
  window.addEventListener('blur', release, options)
  window.addEventListener('keydown', noteKeys, options)
  window.addEventListener('keyup', noteKeys, options)

  const unfollow = followPen(cell, element, () => {
    release()
    work.drop()
  })

  return {
    draft(uid) {
      const begun = work.now()
      return begun?.uid === uid ? (begun.draft?.(change()) ?? []) : []
    },
    brush() {
      const { mode, brushMm } = cell.lesions.getState().hand
      return pointer && penIn(cell) === 'outline' && mode === 'brush' ? { at: pointer, diameterMm: brushMm, change: change() } : undefined
    },
    stop() {
      release()
      work.drop()
      end.abort()
      unfollow()
    },
  }
}

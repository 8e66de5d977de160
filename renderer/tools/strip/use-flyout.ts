import { useEffect, useEffectEvent, useRef, type FocusEvent, type PointerEvent, type RefObject } from 'react'
import { useClosingPress, useEscape } from '../../ui/index.ts'

type Flyout = {
  readonly isOpen: boolean
  /** Whether a tool has been chosen since the panel opened. It is then in the way, and closes as soon as the pointer goes to the image. */
  readonly isDone: boolean
  readonly onClose: () => void
}

/** Many people tap everything twice. The second tap must not reach the image. */
const SECOND_TAP_MS = 400

/** A menu or a panel that was opened from the strip. The pointer crosses the image on its way there. */
export const OPEN_POPUP = '[aria-haspopup][aria-expanded="true"]'

/**
 * Closes the panel beside the strip at Escape, at a press outside of both, and when it has served. A menu that was opened from the panel
 * counts as inside, wherever in the page it is drawn, since React sends its events through the strip too. For that the strip must
 * take the answered properties.
 */
export function useFlyout(strip: RefObject<HTMLElement | null>, { isOpen, isDone, onClose }: Flyout) {
  const inside = useRef<Event>(null)
  const focused = useRef<Element>(null)
  const leave = () => {
    if (focused.current === document.activeElement) strip.current?.querySelector<HTMLElement>('[aria-expanded="true"]')?.focus()
    onClose()
  }
  const close = useEffectEvent(leave)
  useEffect(() => {
    if (!isOpen) return undefined
    const end = new AbortController()
    // A finger does not pass over the image on its way there, and the tap that would clear the panel away would begin to draw.
    const isByFinger = (inside.current as globalThis.PointerEvent | null)?.pointerType === 'touch'
    const closing = isDone && isByFinger ? setTimeout(close, SECOND_TAP_MS) : undefined
    window.addEventListener('pointerdown', (event) => event !== inside.current && close(), { signal: end.signal })
    window.addEventListener('pointermove', (event) => isDone && event !== inside.current && !strip.current?.querySelector(OPEN_POPUP) && close(), { signal: end.signal })
    return () => {
      clearTimeout(closing)
      end.abort()
    }
  }, [isOpen, isDone, strip])
  // The press with which a finger begins to draw closes the panel as well.
  useClosingPress(isOpen, () => !isDone)
  useEscape(isOpen, leave)
  const note = ({ nativeEvent }: PointerEvent) => void (inside.current = nativeEvent)
  return {
    onPointerDownCapture: note,
    onPointerMoveCapture: note,
    onFocusCapture: ({ target }: FocusEvent) => void (focused.current = target),
  }
}

import { useEffect, useEffectEvent, useRef, type FocusEvent, type PointerEvent, type RefObject } from 'react'
import { SECOND_PRESS_MS, useClosingPress, useEscape } from '../../ui/index.ts'
import styles from './tool-strip.module.css'

type Flyout = {
  readonly isOpen: boolean
  /** Whether a tool has been chosen since the panel opened, which then is in the way. */
  readonly isDone: boolean
  readonly onClose: () => void
}

/** A menu or a panel that was opened from the strip. The pointer crosses the image on its way there. */
export const OPEN_POPUP = '[aria-haspopup][aria-expanded="true"]'

/**
 * The pointer still is on the chosen tool, or on what goes with it, such as a menu's button or the sizes of arrows. Where the screen shows
 * all larger, a row of pixels on the way there may belong to neither.
 */
const ON_TOOL = `:is([aria-pressed="true"], [aria-haspopup], .${styles.wide}, .${styles.rows}:not(:has(:hover))):hover`

/**
 * Closes the panel beside the strip at Escape, at a press outside of both, and when the pointer leaves the tool that was chosen: what the
 * user wants to draw on may lie under the panel. A menu that was opened from the panel counts as inside, wherever in the page it is
 * drawn, since React sends its events through the strip too. For that the strip must take the answered properties.
 */
export function useFlyout(strip: RefObject<HTMLElement | null>, { isOpen, isDone, onClose }: Flyout) {
  const pressInside = useRef<globalThis.PointerEvent>(null)
  const focused = useRef<Element>(null)
  const leave = () => {
    if (focused.current === document.activeElement) strip.current?.querySelector<HTMLElement>('[aria-expanded="true"]')?.focus()
    onClose()
  }
  const close = useEffectEvent(leave)
  useEffect(() => {
    if (!isOpen) return undefined
    const end = new AbortController()
    // A finger does not pass over the image on its way there, and the tap that would clear the panel away would begin to draw. The panel
    // stays for a second tap, which would do so, too.
    const isByFinger = pressInside.current?.pointerType === 'touch'
    const closing = isDone && isByFinger ? setTimeout(close, SECOND_PRESS_MS) : undefined
    window.addEventListener('pointerdown', (event) => event !== pressInside.current && close(), { signal: end.signal })
    window.addEventListener('pointermove', () => isDone && !strip.current?.querySelector(`${OPEN_POPUP}, ${ON_TOOL}`) && close(), { signal: end.signal })
    return () => {
      clearTimeout(closing)
      end.abort()
    }
  }, [isOpen, isDone, strip])
  // The press with which a finger begins to draw closes the panel as well.
  useClosingPress(isOpen, () => !isDone)
  useEscape(isOpen, leave)
  return {
    onPointerDownCapture: ({ nativeEvent }: PointerEvent) => void (pressInside.current = nativeEvent),
    onFocusCapture: ({ target }: FocusEvent) => void (focused.current = target),
  }
}

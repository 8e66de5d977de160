import { useEffect, useEffectEvent, useRef, type PointerEvent, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { useEscape } from '../../ui/index.ts'

type Flyout = {
  readonly isOpen: boolean
  /** Set if a key has chosen the tool and the panel only shows which. It then closes as soon as the mouse moves. */
  readonly isPassing: boolean
  readonly onClose: () => void
}

/**
 * Closes the panel beside the strip at Escape and at a press outside of both. A menu that was opened from the panel counts
 * as inside, wherever in the page it is drawn, since React sends its events through the strip too. For that the strip must
 * take the answered properties.
 */
export function useFlyout(strip: RefObject<HTMLElement | null>, { isOpen, isPassing, onClose }: Flyout) {
  const pressInside = useRef<globalThis.PointerEvent>(null)
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (!isOpen) return undefined
    const end = new AbortController()
    window.addEventListener('pointerdown', (event) => event !== pressInside.current && close(), { signal: end.signal })
    // The panel must be gone from the page at once, because a press on the image may follow immediately.
    if (isPassing) window.addEventListener('pointermove', () => flushSync(() => close()), { signal: end.signal })
    return () => end.abort()
  }, [isOpen, isPassing])
  useEscape(isOpen, () => {
    const hasFocus = strip.current?.contains(document.activeElement)
    if (hasFocus) strip.current?.querySelector<HTMLElement>('[aria-expanded="true"]')?.focus()
    onClose()
  })
  return {
    onPointerDownCapture({ nativeEvent }: PointerEvent) {
      pressInside.current = nativeEvent
    },
  }
}

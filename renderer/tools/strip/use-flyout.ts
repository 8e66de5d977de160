import { useEffect, useEffectEvent, useRef, type PointerEvent, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { useEscape } from '../../ui/index.ts'

type Flyout = {
  readonly isOpen: boolean
  /** It only shows what a key has chosen: the hand that then moves finds the image free. */
  readonly isPassing: boolean
  readonly onClose: () => void
}

/**
 * When a panel beside the strip makes way for the image: at a press elsewhere, and at Escape. Menus that were opened from
 * it are not elsewhere, wherever in the page they are drawn. The strip takes the answered properties.
 */
export function useFlyout(strip: RefObject<HTMLElement | null>, { isOpen, isPassing, onClose }: Flyout) {
  const pressInside = useRef<globalThis.PointerEvent>(null)
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (!isOpen) return undefined
    const end = new AbortController()
    window.addEventListener('pointerdown', (event) => event !== pressInside.current && close(), { signal: end.signal })
    // At once, since a press may follow right behind.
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

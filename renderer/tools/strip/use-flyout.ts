import { useEffect, useEffectEvent, useRef, type PointerEvent, type RefObject } from 'react'
import { useClosingPress, useEscape } from '../../ui/index.ts'

type Flyout = {
  readonly isOpen: boolean
  /** Whether the user has chosen a tool since the panel opened. The press that closes the panel then begins to draw. */
  readonly hasTool: boolean
  readonly onClose: () => void
}

/**
 * Closes the panel beside the strip at Escape and at a press outside of both. A menu that was opened from the panel counts
 * as inside, wherever in the page it is drawn, since React sends its events through the strip too. For that the strip must
 * take the answered properties.
 */
export function useFlyout(strip: RefObject<HTMLElement | null>, { isOpen, hasTool, onClose }: Flyout) {
  const pressInside = useRef<globalThis.PointerEvent>(null)
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (!isOpen) return undefined
    const end = new AbortController()
    window.addEventListener('pointerdown', (event) => event !== pressInside.current && close(), { signal: end.signal })
    return () => end.abort()
  }, [isOpen])
  useClosingPress(isOpen, () => !hasTool)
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

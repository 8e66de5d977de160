/** What menus and popovers share: shown above everything, beside the control that opened them, closed by a press elsewhere. */
import { useEffectEvent, useLayoutEffect, useRef, type RefObject } from 'react'
import { pushEscape } from './escape-stack.ts'

export type PopupSide = 'below' | 'above' | 'right'

export type PopupProps = {
  /** The control that opened it. Pressing that one does not count as a press elsewhere. */
  readonly anchor: RefObject<HTMLElement | null>
  readonly onClose: () => void
  readonly label: string
  readonly side?: PopupSide
}

export function usePopup(anchor: RefObject<HTMLElement | null>, onClose: () => void): RefObject<HTMLDivElement | null> {
  const popup = useRef<HTMLDivElement>(null)
  const close = useEffectEvent(onClose)

  useLayoutEffect(() => {
    const element = popup.current
    const opener = anchor.current
    if (!element) return
    element.showPopover(opener ? { source: opener } : {})
    const closeOnPressElsewhere = (event: PointerEvent) => {
      const pressed = event.target as Node
      if (!element.contains(pressed) && !opener?.contains(pressed)) close()
    }
    document.addEventListener('pointerdown', closeOnPressElsewhere, true)
    const removeEscape = pushEscape(() => close())
    return () => {
      document.removeEventListener('pointerdown', closeOnPressElsewhere, true)
      removeEscape()
      const hadFocus = element.contains(document.activeElement)
      element.hidePopover()
      if (hadFocus) opener?.focus()
    }
  }, [anchor])

  return popup
}

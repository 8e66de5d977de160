import { useRef, useState, type RefObject } from 'react'
import { useEscape } from '../keys/escape-stack.ts'
import styles from './popup.module.css'
import { useClosingPress } from './spent-press.ts'

export type PopupControl = {
  /** Whether the popup is open, if its owner decides that. Without these two the popup opens and closes by itself. */
  readonly open?: boolean
  readonly onOpenChange?: (open: boolean) => void
}

export type PopupPlace = {
  readonly side?: 'bottom' | 'right'
  /** The element that the popup stands beside. Without it, that is the button that opens the popup. */
  readonly beside?: RefObject<HTMLElement | null>
  /** In px. Without it, the popup is as wide as what it holds. */
  readonly width?: number
}

type Change = { readonly reason: string; readonly event: Event }

/** Many people press everything twice, and would close with the second press what the first one has opened. */
const isSecondPress = ({ reason, event }: Change) => reason === 'trigger-press' && event instanceof MouseEvent && event.detail > 1

/** What menus, popovers and selects have in common: when they are open, and where in the page they are drawn. */
export function usePopup({ open, onOpenChange, closesOnEscape = true }: PopupControl & { readonly closesOnEscape?: boolean } = {}) {
  const [openByItself, setOpenByItself] = useState(false)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const focusBefore = useRef<HTMLElement | null>(null)
  const isOpen = open ?? openByItself
  const setOpen = (next: boolean) => {
    if (next) focusBefore.current = document.activeElement instanceof HTMLElement ? document.activeElement : null
    setOpenByItself(next)
    onOpenChange?.(next)
  }
  useClosingPress(isOpen)
  useEscape(isOpen && closesOnEscape, () => setOpen(false))
  return {
    isOpen,
    onOpenChange: (next: boolean, change: Change) => (!next && isSecondPress(change)) || setOpen(next),
    setAnchor,
    /**
     * Answers the element that has the focus after the popup has closed: the one that had it before. This need not be
     * the button that opened the popup, since a press on the image's controls leaves the keyboard with the image. If no
     * element had the focus, none gets it, or it would be the first button of the page. The same holds for a popup that was
     * open from the start.
     */
    finalFocus: () => focusBefore.current !== document.body && (focusBefore.current ?? false),
    /** The popup of a control in a dialog must be part of that dialog, since nothing beneath an open dialog can be pressed. */
    container: anchor?.closest('dialog') ?? undefined,
    place: {
      // A dialog would cut off a popup that reaches beyond it.
      positionMethod: 'fixed',
      align: 'start',
      sideOffset: 6,
      collisionPadding: 8,
      // Near the edge of the window a popup moves inwards, only as far as it must.
      collisionAvoidance: { side: 'flip', align: 'shift' },
      // The popup is not drawn inside the part of the page that its control stands in, so it has to take over the dark
      // colours of that part.
      className: `${styles.place} ${anchor?.closest('.dark') ? 'dark' : ''}`,
    } as const,
  }
}

import { useRef, useState, type RefObject } from 'react'
import { useEscape } from '../keys/escape-stack.ts'
import styles from './popup.module.css'

export type PopupControl = {
  /** Without these two the popup opens and closes by itself. */
  readonly open?: boolean
  readonly onOpenChange?: (open: boolean) => void
}

export type PopupPlace = {
  readonly side?: 'bottom' | 'right'
  /** What it stands beside, where that is more than the button that opens it. */
  readonly beside?: RefObject<HTMLElement | null>
}

/** What all that opens beside a control has in common: when it is open, and where in the page it is drawn. */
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
  useEscape(isOpen && closesOnEscape, () => setOpen(false))
  return {
    isOpen,
    setOpen,
    setAnchor,
    /**
     * Not always the button that opened it: a press on the image's controls leaves the keyboard with the image. Where
     * nobody had the keyboard, nobody gets it: of the whole page, it would be the first button.
     */
    finalFocus: () => focusBefore.current !== document.body && focusBefore.current,
    /** Beneath an open dialog nothing can be pressed. */
    container: anchor?.closest('dialog') ?? undefined,
    place: {
      // A dialog would cut off what reaches beyond it.
      positionMethod: 'fixed',
      align: 'start',
      sideOffset: 6,
      collisionPadding: 8,
      // The popup leaves the part of the page that its control stands in, and takes that part's colours along.
      className: `${styles.place} ${anchor?.closest('.dark') ? 'dark' : ''}`,
    } as const,
  }
}

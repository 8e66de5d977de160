import { useEffectEvent, useLayoutEffect, useState } from 'react'
import { pushEscape } from '../keys/escape-stack.ts'
import styles from './popup.module.css'

export type PopupControl = {
  /** Without these two the popup opens and closes by itself. */
  readonly open?: boolean
  readonly onOpenChange?: (open: boolean) => void
}

/** What all that opens beside a control has in common: when it is open, and where in the page it is drawn. */
export function usePopup({ open, onOpenChange }: PopupControl = {}) {
  const [openByItself, setOpenByItself] = useState(false)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const isOpen = open ?? openByItself
  const setOpen = (next: boolean) => {
    setOpenByItself(next)
    onOpenChange?.(next)
  }
  const close = useEffectEvent(() => setOpen(false))
  useLayoutEffect(() => (isOpen ? pushEscape(() => close()) : undefined), [isOpen])
  return {
    isOpen,
    setOpen,
    setAnchor,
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

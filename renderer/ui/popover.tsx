import type { ReactNode } from 'react'
import styles from './popup.module.css'
import { usePopup, type PopupProps } from './popup.ts'

/** Mount it to open it. */
export function Popover({ anchor, onClose, label, side = 'below', children }: PopupProps & { readonly children: ReactNode }) {
  const popup = usePopup(anchor, onClose)
  return (
    <div ref={popup} popover="manual" role="dialog" aria-label={label} className={`${styles.popup} ${styles[side]} ${styles.content}`}>
      {children}
    </div>
  )
}

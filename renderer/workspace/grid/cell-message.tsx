import type { ReactNode } from 'react'
import styles from './cell-message.module.css'

/** What a cell says while it has no picture. */
export function CellMessage({ role, children }: { readonly role?: 'alert' | 'status'; readonly children: ReactNode }) {
  return (
    <p role={role} className={`dark ${styles.message}`}>
      {children}
    </p>
  )
}

import type { ReactNode } from 'react'
import styles from './pane.module.css'

type PaneMessageProps = {
  readonly ground?: 'picture' | 'text'
  readonly isError?: boolean
  readonly children: ReactNode
}

/** A message that a pane shows while it has no content. */
export function PaneMessage({ ground = 'picture', isError = false, children }: PaneMessageProps) {
  return (
    <p role={isError ? 'alert' : 'status'} className={`${ground === 'picture' ? `dark ${styles.onPicture}` : ''} ${styles.message}`}>
      {children}
    </p>
  )
}

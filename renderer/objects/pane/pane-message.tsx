import type { ReactNode } from 'react'
import styles from './pane.module.css'

type PaneMessageProps = {
  readonly look?: 'picture' | 'text'
  readonly isError?: boolean
  readonly children: ReactNode
}

/** What a pane says while it has nothing to show. */
export function PaneMessage({ look = 'picture', isError = false, children }: PaneMessageProps) {
  return (
    <p role={isError ? 'alert' : 'status'} className={`${look === 'picture' ? `dark ${styles.onPicture}` : ''} ${styles.message}`}>
      {children}
    </p>
  )
}

import type { ReactNode } from 'react'
import styles from './panel-header.module.css'

/** The title of what the panel beside the rail shows. */
export function PanelHeader({ title, children }: { readonly title: string; readonly children?: ReactNode }) {
  return (
    <header className={styles.header}>
      <h2>{title}</h2>
      {children && <span>{children}</span>}
    </header>
  )
}

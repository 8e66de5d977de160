import type { ReactNode } from 'react'
import styles from './halves.module.css'

type HalvesProps = { readonly label?: string; readonly children: ReactNode }

/** Two buttons of the same width beside each other. Long texts wrap, so that the panel need not be wider. */
export function Halves({ label, children }: HalvesProps) {
  return <div role={label && 'group'} aria-label={label} className={styles.halves}>{children}</div>
}

import type { ReactNode } from 'react'
import styles from './halves.module.css'

type HalvesProps = { readonly label?: string; readonly children: ReactNode }

/** Two buttons beside each other, each as wide as the other. Longer words wrap rather than leave the panel. */
export function Halves({ label, children }: HalvesProps) {
  return <div role={label && 'group'} aria-label={label} className={styles.halves}>{children}</div>
}

import type { ReactNode } from 'react'
import { tooltip } from '../../ui/index.ts'
import styles from './details-panel.module.css'

export function Section({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section className={styles.section}>
      <h3>{title}</h3>
      {children}
    </section>
  )
}

/** A value that is too long for the panel is cut off, and shown in full as its tooltip. */
export function Row({ label, value }: { readonly label: string; readonly value: ReactNode }) {
  const text = typeof value === 'string' ? value : undefined
  return (
    <div className={styles.row}>
      <dt>{label}</dt>
      <dd {...(text && tooltip(text))}>{value || '—'}</dd>
    </div>
  )
}

/*
 * Lays out a card from its props alone; it keeps no state, so the tick depends only on `isDone`.
 */
import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import styles from './abc.module.css'

type MeasureCardProps = {
  readonly title: string
  readonly help: string
  readonly isDone: boolean
  readonly howTo: ReactNode
  readonly children: ReactNode
}

/** The card for one of the three lengths. */
export function MeasureCard({ title, help, isDone, howTo, children }: MeasureCardProps) {
  // `isDone || undefined` drops the attribute when false, since React would otherwise write
  // `data-done="false"`.
  return (
    <section className={styles.card} data-done={isDone || undefined}>
      <header>
        {howTo}
        <div>
          <h3>{title}</h3>
          <p>{help}</p>
        </div>
        <span className={styles.sign}>{isDone && <Check aria-hidden />}</span>
      </header>
      {children}
    </section>
  )
}

import { Check } from 'lucide-react'
import { useEffect, useRef, type ReactNode } from 'react'
import styles from './step-cards.module.css'

type StepCardProps = {
  readonly number: number
  readonly title: string
  /** True if the user can already open this step. */
  readonly isOpen: boolean
  readonly isDone: boolean
  readonly isExpanded: boolean
  /** The result of the step in one line. */
  readonly summary?: string | undefined
  readonly onExpand: () => void
  /** Shown beside the title of an expanded card. */
  readonly howTo?: ReactNode
  readonly children: ReactNode
}

/** One step of the semi-automatic method. A finished step is a single line, which opens it again. */
export function StepCard({ number, title, isOpen, isDone, isExpanded, summary, onExpand, howTo, children }: StepCardProps) {
  const card = useRef<HTMLElement>(null)
  // Only a finished card has a line that opens it again, so the others never close.
  const shows = isOpen && (isExpanded || !isDone)
  // A lesion with outlines drawn by hand is finished before the first step.
  const isFinished = isOpen && isDone
  // In a low panel, a newly opened card may be out of sight, so it is scrolled into view.
  useEffect(() => {
    if (shows) card.current?.scrollIntoView({ block: 'nearest' })
  }, [shows])
  const badge = <span aria-hidden className={styles.badge}>{isFinished ? <Check /> : number}</span>
  if (isFinished && !isExpanded && summary) {
    return (
      <button type="button" className={styles.collapsed} data-done aria-expanded={false} onClick={onExpand}>
        {badge}
        <span className={styles.summary}>{summary}</span>
      </button>
    )
  }
  return (
    <section ref={card} className={styles.card} data-done={isFinished || undefined} data-locked={!isOpen || undefined}>
      <header className={styles.head}>
        {badge}
        <h3>{title}</h3>
        {shows && howTo}
      </header>
      {shows && <div className={styles.body}>{children}</div>}
    </section>
  )
}

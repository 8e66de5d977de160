import styles from './progress.module.css'

type ProgressBarProps = {
  readonly label: string
  /** Runs from 0 to 1. Without it the bar shows that work of unknown length is going on. */
  readonly value?: number
  /** What screen readers hear the bar count up to. */
  readonly total?: number
}

export function ProgressBar({ label, value, total = 100 }: ProgressBarProps) {
  const known = value !== undefined && Number.isFinite(value)
  const share = known ? Math.min(1, Math.max(0, value)) : 0
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={total}
      aria-valuenow={known ? Math.round(share * total) : undefined}
      className={styles.track}
    >
      <div className={known ? styles.fill : styles.unknown} style={known ? { scale: `${share} 1` } : undefined} />
    </div>
  )
}

/**
 * This is for waits of a second or two. Longer work deserves a ProgressBar. Without a label it is a small mark for a text that says
 * itself what is going on.
 */
export function Spinner({ label }: { readonly label?: string }) {
  return label ? <span role="status" aria-label={label} className={styles.spinner} /> : <span aria-hidden className={`${styles.spinner} ${styles.mark}`} />
}

import styles from './progress.module.css'

/** `value` runs from 0 to 1. Without it the bar shows that work of unknown length is going on. */
export function ProgressBar({ label, value }: { readonly label: string; readonly value?: number }) {
  const known = value !== undefined && Number.isFinite(value)
  const share = known ? Math.min(1, Math.max(0, value)) : 0
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={known ? Math.round(share * 100) : undefined}
      className={styles.track}
    >
      <div className={known ? styles.fill : styles.unknown} style={known ? { scale: `${share} 1` } : undefined} />
    </div>
  )
}

/** This is for waits of a second or two. Longer work deserves a ProgressBar. */
export function Spinner({ label }: { readonly label: string }) {
  return <span role="status" aria-label={label} className={styles.spinner} />
}

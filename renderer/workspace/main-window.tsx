import { useScanSession } from './scan-session.ts'
import styles from './main-window.module.css'
import { ViewportGrid } from './viewport-grid.tsx'

export function MainWindow() {
  const hasStudies = useScanSession(({ index }) => index !== null && index.patients.length > 0)
  return (
    <div className={styles.window}>
      <div className={styles.row}>
        <main className={styles.centre}>{hasStudies && <ViewportGrid />}</main>
      </div>
    </div>
  )
}

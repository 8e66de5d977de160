import { lazy, Suspense } from 'react'
import styles from './root-router.module.css'
import type { WindowKind } from './window-kind.ts'

const App = lazy(async () => ({ default: (await import('../workspace/index.ts')).App }))

/** The root component of each kind of window, fetched only by the windows that show it. */
export function RootRouter({ kind }: { readonly kind: WindowKind }) {
  if (kind !== 'main') return <p className={styles.unavailable}>This window is not enabled in this build.</p>
  return (
    <Suspense>
      <App />
    </Suspense>
  )
}

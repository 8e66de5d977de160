import { lazy, Suspense } from 'react'
import styles from './root-router.module.css'
import type { WindowKind } from './window-kind.ts'

const FirstLight = lazy(() => import('./first-light.tsx'))

/** The root component of each kind of window, fetched only by the windows that show it. */
export function RootRouter({ kind }: { readonly kind: WindowKind }) {
  if (kind !== 'main') return <p className={styles.unavailable}>This window is not enabled in this build.</p>
  return (
    <Suspense>
      <FirstLight />
    </Suspense>
  )
}

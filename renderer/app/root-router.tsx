import { lazy, Suspense } from 'react'
import styles from './root-router.module.css'
import type { WindowKind } from './window-kind.ts'

const App = lazy(async () => ({ default: (await import('../workspace/index.ts')).App }))

const NOT_ENABLED: Record<Exclude<WindowKind, 'main'>, string> = {
  mpr: 'MPR is not enabled in this build.',
  volume3d: '3D is not enabled in this build.',
  segmentation: 'Segmentation is not enabled in this build.',
  curvedMpr: 'Curved MPR is not enabled in this build.',
}

/** The root component of each kind of window, fetched only by the windows that show it. */
export function RootRouter({ kind }: { readonly kind: WindowKind }) {
  if (kind !== 'main') return <p className={styles.unavailable}>{NOT_ENABLED[kind]}</p>
  return (
    <Suspense>
      <App />
    </Suspense>
  )
}

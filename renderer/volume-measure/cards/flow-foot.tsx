import { Info } from 'lucide-react'
import type { ReactNode } from 'react'
import styles from './flow-foot.module.css'

/** The note at the end of each method. It says how far the figures can be trusted, and that they must be saved to stay. */
export function FlowFoot({ note, children }: { readonly note: string; readonly children?: ReactNode }) {
  return (
    <footer className={styles.foot}>
      <Info aria-hidden />
      <p>{note}</p>
      {children}
    </footer>
  )
}

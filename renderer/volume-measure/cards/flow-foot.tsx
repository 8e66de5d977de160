import { Info } from 'lucide-react'
import type { ReactNode } from 'react'
import styles from './flow-foot.module.css'

type FlowFootProps = { readonly note: string; readonly children?: ReactNode }

/** The note at the end of each method, which says how far its figures can be trusted. */
export function FlowFoot({ note, children }: FlowFootProps) {
  return (
    <footer className={styles.foot}>
      <Info aria-hidden />
      <p>{note}</p>
      {children}
    </footer>
  )
}

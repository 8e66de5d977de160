import { Info } from 'lucide-react'
import type { ReactNode } from 'react'
import styles from './flow-foot.module.css'

type FlowFootProps = { readonly note: string; readonly children?: ReactNode }

/** Below all steps of a method: what its figures are worth. */
export function FlowFoot({ note, children }: FlowFootProps) {
  return (
    <footer className={styles.foot}>
      <Info aria-hidden />
      <p>{note}</p>
      {children}
    </footer>
  )
}

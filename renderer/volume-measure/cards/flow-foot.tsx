import { Info } from 'lucide-react'
import type { ReactNode } from 'react'
import { useIsSaved } from '../saving/use-results.ts'
import styles from './flow-foot.module.css'

type FlowFootProps = {
  readonly note: string
  /** The note once the lesion is saved. */
  readonly savedNote?: string
  readonly children?: ReactNode
}

/** The note at the end of each method. It says how far the figures can be trusted, and that they are not saved yet. */
export function FlowFoot({ note: unsavedNote, savedNote, children }: FlowFootProps) {
  const note = useIsSaved() ? savedNote : unsavedNote
  if (!note && !children) return null
  return (
    <footer className={styles.foot}>
      <Info aria-hidden />
      <p>{note}</p>
      {children}
    </footer>
  )
}

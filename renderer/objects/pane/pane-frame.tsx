import type { ReactNode, Ref } from 'react'
import styles from './pane.module.css'

type PaneFrameProps = {
  readonly toolbar: ReactNode
  /** Lines between the controls and the content. */
  readonly notices?: ReactNode
  /** For the element that scrolls the content. */
  readonly stageRef: Ref<HTMLDivElement>
  /** What the content stands on. Pictures have a dark ground in both themes. */
  readonly ground?: 'picture' | 'text'
  /** The keys belong to the active cell, so only there the Tab key leads to the content. */
  readonly isActive: boolean
  readonly children: ReactNode
}

/** A row of controls with the content of the pane below it. After a press on a control, the content gets the keys again. */
export function PaneFrame({ toolbar, notices, stageRef, ground = 'picture', isActive, children }: PaneFrameProps) {
  return (
    <div className={styles.pane}>
      <div className={styles.toolbar}>
        {toolbar}
      </div>
      {notices && <div className={styles.notices}>{notices}</div>}
      <div ref={stageRef} tabIndex={isActive ? 0 : -1} data-takes-keys className={`${styles.stage} ${ground === 'picture' ? `dark ${styles.onPicture}` : ''}`}>
        {children}
      </div>
    </div>
  )
}

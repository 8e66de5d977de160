import type { ReactNode, Ref } from 'react'
import { keepKeysOn } from '../../viewer/index.ts'
import styles from './pane.module.css'

type PaneFrameProps = {
  readonly toolbar: ReactNode
  /** Lines between the controls and what is shown. */
  readonly notices?: ReactNode
  /** The part that scrolls. */
  readonly stage: HTMLElement | null
  readonly stageRef: Ref<HTMLDivElement>
  readonly look?: 'picture' | 'text'
  readonly children: ReactNode
}

/** A row of controls, and below it what the pane shows. A press on a control leaves the keyboard with what is shown. */
export function PaneFrame({ toolbar, notices, stage, stageRef, look = 'picture', children }: PaneFrameProps) {
  return (
    <div className={styles.pane}>
      <div className={styles.toolbar} onMouseDown={keepKeysOn(stage)}>
        {toolbar}
      </div>
      {notices && <div className={styles.notices}>{notices}</div>}
      <div ref={stageRef} tabIndex={-1} className={`${styles.stage} ${look === 'picture' ? `dark ${styles.onPicture}` : ''}`}>
        {children}
      </div>
    </div>
  )
}

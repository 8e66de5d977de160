import { useEffect, useSyncExternalStore, type CSSProperties, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { reportUsage } from '../../analytics/index.ts'
import { Dialog } from '../../ui/index.ts'
import { volumePanelUiScale } from '../float/cell-float.ts'
import type { Method } from '../../lesions/index.ts'
import { useCellCorner } from '../float/use-cell-corner.ts'
import styles from './how-to.module.css'

function onResize(notify: () => void): () => void {
  window.addEventListener('resize', notify)
  return () => window.removeEventListener('resize', notify)
}

type HowToDialogProps = {
  readonly title: string
  readonly text: string
  readonly method: Method
  /** The dialog opens in the corner of this cell, or in the middle of the window if it is null. */
  readonly cellElement: Element | null
  readonly onClose: () => void
  /** The animated drawing above the text. */
  readonly children?: ReactNode
}

export function HowToDialog({ title, text, method, cellElement, onClose, children }: HowToDialogProps) {
  const { t } = useTranslation('viewer')
  const corner = useCellCorner(cellElement)
  const scale = useSyncExternalStore(onResize, volumePanelUiScale)
  useEffect(() => reportUsage({ type: 'volumeMeasured', step: 'howto_opened', method }), [method])

  // The dialog stands outside of the panel, since everything in the panel is scaled.
  return createPortal(
    <div style={{ ...corner, '--scale': scale } as CSSProperties}>
      <Dialog title={title} closeLabel={t('volumeMeasure.close')} onClose={onClose} className={`${styles.dialog} ${corner ? styles.inCell : ''}`}>
        {children && <div className={styles.picture}>{children}</div>}
        <p>{text}</p>
      </Dialog>
    </div>,
    document.body,
  )
}

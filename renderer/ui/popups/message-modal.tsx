import { Info, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../controls/button.tsx'
import { Dialog } from './dialog.tsx'
import styles from './message-modal.module.css'

type MessageModalProps = {
  readonly tone: 'error' | 'notice'
  /** Replaces the title that belongs to the tone. */
  readonly title?: string
  readonly message: ReactNode
  readonly onClose: () => void
}

const TEXT_ID = 'message-modal-text'

/** A message that has to be read before anything else. It is shown for as long as it is mounted. */
export function MessageModal({ tone, title, message, onClose }: MessageModalProps) {
  const { t } = useTranslation('common')
  const Icon = tone === 'error' ? TriangleAlert : Info
  return (
    <Dialog
      alert={{ titleId: 'message-modal-title', textId: TEXT_ID }}
      title={
        <span className={`${styles.title} ${styles[tone]}`}>
          <Icon aria-hidden />
          {title ?? t(tone === 'error' ? 'scan.messageErrorTitle' : 'scan.messageNoticeTitle')}
        </span>
      }
      onClose={onClose}
      closesOnBackdrop={false}
      actions={
        <Button variant="primary" onClick={onClose}>
          {t('scan.messageOk')}
        </Button>
      }
    >
      <p id={TEXT_ID} className={styles.text}>
        {message}
      </p>
    </Dialog>
  )
}

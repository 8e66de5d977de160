import { CircleCheck, CircleX } from 'lucide-react'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { Dialog } from '../../ui/index.ts'
import styles from './copy-notice.module.css'

export function CopyNotice({ isCopied, onClose }: { readonly isCopied: boolean; readonly onClose: () => void }) {
  const { t } = useTranslation()
  const id = useId()
  return (
    <Dialog
      alert={{ titleId: `${id}-title`, textId: id }}
      title={
        <>
          {isCopied ? <CircleCheck aria-hidden color="var(--success)" /> : <CircleX aria-hidden color="var(--danger)" />}
          {t(isCopied ? 'copyImage.modalTitleSuccess' : 'copyImage.modalTitleFailed')}
        </>
      }
      className={styles.notice ?? ''}
      onClose={onClose}
    >
      <p id={id}>{t(isCopied ? 'copyImage.success' : 'copyImage.failed')}</p>
    </Dialog>
  )
}

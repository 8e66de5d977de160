import { CircleCheck, CircleX } from 'lucide-react'
import { useEffect, useEffectEvent, useId } from 'react'
import { useTranslation } from 'react-i18next'
import { Dialog } from '../popups/dialog.tsx'
import styles from './copy-notice.module.css'

/** The outcome of a copy to the clipboard. */
export type Copied = {
  readonly isCopied: boolean
  /** Says which image it was, where the user could think of another one. */
  readonly which?: string | undefined
}

const SHOWN_MS = 2600

/** Shows for a moment whether an image was copied. */
export function CopyNotice({ copied, onClose }: { readonly copied: Copied; readonly onClose: () => void }) {
  const { isCopied, which } = copied
  const { t } = useTranslation()
  const id = useId()
  const close = useEffectEvent((shown: Copied) => shown === copied && onClose())
  useEffect(() => {
    const timer = setTimeout(() => close(copied), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [copied])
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
      <p id={id}>{isCopied ? (which || t('copyImage.success')) : t('copyImage.failed')}</p>
    </Dialog>
  )
}

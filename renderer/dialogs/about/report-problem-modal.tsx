import { Check, Copy, Mail } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { SUPPORT_EMAIL } from '#shared/settings/build-settings.ts'
import { Button, Dialog } from '../../ui/index.ts'
import styles from './report-problem-modal.module.css'

const COPIED_MS = 2000

/** Shows the address to write to, for whoever has no mail program. */
export function ReportProblemModal({ onClose }: { readonly onClose: () => void }) {
  const { t } = useTranslation()
  const [isCopied, setIsCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return undefined
    const timer = setTimeout(() => setIsCopied(false), COPIED_MS)
    return () => clearTimeout(timer)
  }, [isCopied])
  const copy = () =>
    navigator.clipboard.writeText(SUPPORT_EMAIL).then(
      () => setIsCopied(true),
      (error: unknown) => console.warn('The address was not copied:', error),
    )
  return (
    <Dialog
      title={
        <>
          <Mail aria-hidden />
          {t('reportProblem.title')}
        </>
      }
      describedBy="report-problem-text"
      onClose={onClose}
      actions={<Button onClick={onClose}>{t('reportProblem.close')}</Button>}
    >
      <p id="report-problem-text">{t('reportProblem.body')}</p>
      <div className={styles.address}>
        <span>{SUPPORT_EMAIL}</span>
        <Button variant="quiet" icon={isCopied ? <Check /> : <Copy />} aria-label={t('reportProblem.copy')} onClick={() => void copy()}>
          {t(isCopied ? 'reportProblem.copied' : 'reportProblem.copy')}
        </Button>
      </div>
    </Dialog>
  )
}

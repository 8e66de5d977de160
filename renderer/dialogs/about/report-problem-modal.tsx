import { Check, Copy, Mail } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { SUPPORT_EMAIL } from '#shared/settings/build-settings.ts'
import { version } from '../../../package.json'
import { Button, Dialog } from '../../ui/index.ts'
import { buildReportProblemMailto } from './report-problem.ts'
import styles from './report-problem-modal.module.css'

const COPIED_MS = 2000

type ReportProblemModalProps = { readonly os: string; readonly onClose: () => void }

/** Shows the address to write to and a text to fill in, which the user can copy into any mail or open in his mail program. */
export function ReportProblemModal({ os, onClose }: ReportProblemModalProps) {
  const { t } = useTranslation()
  const text = t('reportProblem.mailBody', { version, os })
  const openMail = () => void vexa.openExternal(buildReportProblemMailto(t('reportProblem.mailSubject'), text))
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
      actions={
        <>
          <Button onClick={openMail}>{t('reportProblem.openMail')}</Button>
          <Button onClick={onClose}>{t('reportProblem.close')}</Button>
        </>
      }
    >
      <p id="report-problem-text">{t('reportProblem.body')}</p>
      <Copied text={SUPPORT_EMAIL} label={t('reportProblem.copy')} />
      <Copied text={text} label={t('reportProblem.copyText')} />
    </Dialog>
  )
}

/** A text that can be selected, and a button that copies it. */
function Copied({ text, label }: { readonly text: string; readonly label: string }) {
  const { t } = useTranslation()
  const [isCopied, setIsCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return undefined
    const timer = setTimeout(() => setIsCopied(false), COPIED_MS)
    return () => clearTimeout(timer)
  }, [isCopied])
  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => setIsCopied(true),
      (error: unknown) => console.warn('The text was not copied:', error),
    )
  return (
    <div className={styles.copied}>
      <span>{text}</span>
      <Button variant="quiet" icon={isCopied ? <Check /> : <Copy />} aria-label={label} onClick={() => void copy()}>
        {isCopied ? t('reportProblem.copied') : label}
      </Button>
    </div>
  )
}

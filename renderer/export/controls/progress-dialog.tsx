import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, Dialog, formatNumber, formatPercent, ProgressBar } from '../../ui/index.ts'
import type { ExportProgress } from '../job/export-job.ts'
import styles from './progress-dialog.module.css'

const percentOf = ({ current, total }: Pick<ExportProgress, 'current' | 'total'>): number =>
  total > 0 ? Math.min(100, Math.round((current / total) * 100)) : 0

type ProgressDialogProps = { readonly progress: ExportProgress; readonly onCancel: () => void }

export function ProgressDialog({ progress, onCancel }: ProgressDialogProps) {
  const { t } = useTranslation(['common', 'viewer'])
  const id = useId()
  const label = progress.label(t)
  const percent = percentOf(progress)
  return (
    <Dialog
      title={t('exportProgress.modalTitle')}
      alert={{ titleId: `${id}-title`, textId: id }}
      isBusy
      onClose={onCancel}
      closesOnBackdrop={false}
      actions={
        <Button className={styles.cancel} onClick={onCancel}>
          {t('exportProgress.cancel')}
        </Button>
      }
    >
      <div className={styles.progress}>
        {/* Many people press Enter twice, and the second press must not cancel what the first has started. */}
        <p id={id} role="status" className={styles.label} tabIndex={-1} data-first-stop>{label}</p>
        <ProgressBar label={label} value={percent / 100} />
        <p className={styles.numbers}>
          <span>
            {formatNumber(progress.current)}/{formatNumber(progress.total)}
          </span>
          <span>{formatPercent(percent)}</span>
        </p>
        <p className={styles.hint}>{t('exportProgress.modalHint')}</p>
      </div>
    </Dialog>
  )
}

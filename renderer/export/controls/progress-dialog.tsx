import { useTranslation } from 'react-i18next'
import { Button, Dialog, formatNumber, formatPercent, ProgressBar } from '../../ui/index.ts'
import type { ExportProgress } from '../job/export-job.ts'
import styles from './progress-dialog.module.css'

const percentOf = ({ current, total }: Pick<ExportProgress, 'current' | 'total'>): number =>
  total > 0 ? Math.min(100, Math.round((current / total) * 100)) : 0

type ProgressDialogProps = { readonly progress: ExportProgress; readonly onCancel: () => void }

export function ProgressDialog({ progress, onCancel }: ProgressDialogProps) {
  const { t } = useTranslation(['common', 'viewer'])
  const { current, total } = progress
  const label = progress.label(t)
  const percent = percentOf(progress)
  return (
    <Dialog
      title={t('exportProgress.modalTitle')}
      onClose={onCancel}
      closesOnBackdrop={false}
      actions={
        <Button className={styles.cancel} onClick={onCancel}>
          {t('exportProgress.cancel')}
        </Button>
      }
    >
      <div aria-busy className={styles.progress}>
        <p role="status">{label}</p>
        <ProgressBar label={label} value={total > 0 ? percent / 100 : undefined} />
        {total > 0 && (
          <p className={styles.numbers}>
            <span>
              {formatNumber(current)}/{formatNumber(total)}
            </span>
            <span>{formatPercent(percent)}</span>
          </p>
        )}
        <p className={styles.hint}>{t('exportProgress.modalHint')}</p>
      </div>
    </Dialog>
  )
}

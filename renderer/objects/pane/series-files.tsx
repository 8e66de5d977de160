import { ArrowLeft, ArrowRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../ui/index.ts'
import styles from './pane.module.css'

type SeriesFilesProps = {
  readonly index: number
  readonly total: number
  readonly onChange: (index: number) => void
  /** The pane for the chosen file. */
  readonly children: ReactNode
}

/** Shows one file of a series. If there are several, a row above it leads to the others. */
export function SeriesFiles({ index, total, onChange, children }: SeriesFilesProps) {
  const { t } = useTranslation()
  return (
    <div className={styles.pane}>
      {total > 1 && (
        <div className={styles.toolbar}>
          <IconButton label={t('seriesFiles.previous')} icon={<ArrowLeft />} disabled={index === 0} onClick={() => onChange(index - 1)} />
          <IconButton label={t('seriesFiles.next')} icon={<ArrowRight />} disabled={index === total - 1} onClick={() => onChange(index + 1)} />
          <span className={styles.number}>{t('seriesFiles.place', { number: index + 1, total })}</span>
        </div>
      )}
      <div className={styles.file}>{children}</div>
    </div>
  )
}

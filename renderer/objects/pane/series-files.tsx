import { ArrowLeft, ArrowRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../ui/index.ts'
import { keepKeysOn } from '../../viewer/index.ts'
import styles from './pane.module.css'

type SeriesFilesProps = {
  readonly place: number
  readonly total: number
  readonly onChange: (place: number) => void
  /** The pane of the file at that place. */
  readonly children: ReactNode
}

/** One file of a series, and above it a row that leads to the others if there are any. */
export function SeriesFiles({ place, total, onChange, children }: SeriesFilesProps) {
  const { t } = useTranslation()
  return (
    <div className={styles.pane}>
      {total > 1 && (
        <div className={styles.toolbar} onMouseDown={(event) => keepKeysOn(event.currentTarget.closest<HTMLElement>('[tabindex]'))(event)}>
          <IconButton label={t('seriesFiles.previous')} icon={<ArrowLeft />} disabled={place === 0} onClick={() => onChange(place - 1)} />
          <IconButton label={t('seriesFiles.next')} icon={<ArrowRight />} disabled={place === total - 1} onClick={() => onChange(place + 1)} />
          <span className={styles.place}>{t('seriesFiles.place', { number: place + 1, total })}</span>
        </div>
      )}
      <div className={styles.file}>{children}</div>
    </div>
  )
}

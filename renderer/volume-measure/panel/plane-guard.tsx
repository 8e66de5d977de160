import { useTranslation } from 'react-i18next'
import { Button } from '../../ui/index.ts'
import { useActiveLesion, useMeasuredCell } from '../measured/use-measured-cell.ts'
import styles from './panel.module.css'

/** Shown instead of the tools on a rebuilt plane, where lesions cannot be measured. */
export function PlaneGuard() {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.planeGuard' })
  const { reformat } = useMeasuredCell()
  const hasOutlines = useActiveLesion().drawing.regions.size > 0
  return (
    <div className={styles.guard}>
      <p role="status">{t('message')}</p>
      {hasOutlines && <p>{t('readOnlyNote')}</p>}
      <Button variant="primary" onClick={() => reformat.show(null)}>{t('backToOriginal')}</Button>
    </div>
  )
}

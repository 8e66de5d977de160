import { SquareDashed } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../../ui/index.ts'
import type { Wizard } from '../../../lesions/index.ts'
import { tell, type Flow } from '../run/flow.ts'
import { hasBox } from '../run/next-wizard.ts'
import styles from './step-cards.module.css'

type BoxCardProps = { readonly flow: Flow; readonly wizard: Wizard; readonly isReady: boolean; readonly onContinue: () => void }

export function BoxCard({ flow, wizard, isReady, onContinue }: BoxCardProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.auto' })
  const { busy, range, step } = wizard
  const isGrowing = busy === 'growing'
  const accept = () => {
    tell(flow, { type: 'boxAccepted' })
    onContinue()
  }
  const draw = () => tell(flow, { type: 'drawBox' })
  return (
    <>
      <p className={styles.prompt}>{t('box.prompt')}</p>
      {busy === 'drawingBox' && (
        <div className={styles.row}>
          <SquareDashed aria-hidden />
          <p role="status" className={styles.status}>{t('box.drawing')}</p>
        </div>
      )}
      {hasBox(wizard) && (
        <div className={styles.row}>
          <SquareDashed aria-hidden />
          <p className={styles.prompt}>{t('box.drawn')}</p>
          <Button variant="quiet" disabled={isGrowing} onClick={draw}>{t('box.redraw')}</Button>
        </div>
      )}
      {busy !== 'drawingBox' && !hasBox(wizard) && (
        <Button icon={<SquareDashed />} disabled={!range || isGrowing} onClick={draw}>{t('box.drawRequired')}</Button>
      )}
      <p className={styles.prompt}>{t('box.required')}</p>
      <Button
        variant="primary" disabled={!isReady || !range || !hasBox(wizard) || isGrowing}
        onClick={accept}
      >
        {t('range.continue')}
      </Button>
      {step === 3 && !hasBox(wizard) && !isGrowing && <p role="status" className={styles.prompt}>{t('box.needed')}</p>}
    </>
  )
}

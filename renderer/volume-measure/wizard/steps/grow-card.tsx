import { Layers, X } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button, Spinner } from '../../../ui/index.ts'
import { type Wizard } from '../../../lesions/index.ts'
import { useIsWhole } from '../../measured/use-measured-cell.ts'
import { wizardOf, type Flow } from '../run/flow.ts'
import { cancelGrow, growLesion } from '../run/grow-lesion.ts'
import { hasBox } from '../run/next-wizard.ts'
import styles from './step-cards.module.css'

type GrowCardProps = { readonly flow: Flow; readonly wizard: Wizard; readonly isReady: boolean; readonly onGrown: () => void }

export function GrowCard({ flow, wizard, isReady, onGrown }: GrowCardProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const { busy, range, loading } = wizard
  const isGrowing = busy === 'growing'
  // While images may still be found, a lesion would end at the last one found so far.
  const isWhole = useIsWhole()
  const grow = async () => {
    await growLesion(flow)
    if (!wizardOf(flow).error) onGrown()
  }
  return (
    <>
      <p className={styles.prompt}>{t('auto.grow.prompt')}</p>
      <div className={styles.grow}>
        <Button
          variant="primary" icon={isGrowing ? <Spinner label={t('auto.grow.title')} /> : <Layers />}
          disabled={!isWhole || !isReady || !range || !hasBox(wizard) || isGrowing} onClick={() => void grow()}
        >
          {t('auto.grow.button')}
        </Button>
        {isGrowing && <Button icon={<X />} onClick={() => cancelGrow(flow)}>{t('auto.grow.cancel')}</Button>}
      </div>
      {loading && <p role="status" className={styles.status}>{t('auto.grow.progress', loading)}</p>}
      {!isWhole && <p role="status" className={styles.status}>{t('savedPanel.why.not_loaded')}</p>}
    </>
  )
}

/*
 * Offers the button that starts growing and, while growing runs, its progress and a way to cancel.
 * The wizard state decides which of the two is shown; the work itself is done by growLesion and
 * cancelGrow.
 */
import { Layers, X } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button, ProgressBar } from '../../../ui/index.ts'
import type { Wizard } from '../../lesions/wizard.ts'
import type { Flow } from '../run/flow.ts'
import { cancelGrow, growLesion } from '../run/grow-lesion.ts'
import { hasBox } from '../run/next-wizard.ts'
import styles from './cards.module.css'

type GrowCardProps = { readonly flow: Flow; readonly wizard: Wizard; readonly isReady: boolean }

export function GrowCard({ flow, wizard, isReady }: GrowCardProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.auto.grow' })
  // With 30 of 120 images loaded the bar gets 0.25, and at 120 of 120 no value. The comparison
  // also prevents a division by a total of 0.
  const { busy, range, loading } = wizard
  return (
    <>
      <p className={styles.prompt}>{t('prompt')}</p>
      {busy === 'growing' ? (
        <>
          {/* Once all images are there, nobody can tell how long the rest takes; it is short. */}
          <ProgressBar label={t('title')} {...(loading && loading.loaded < loading.total && { value: loading.loaded / loading.total })} />
          {loading && <p role="status" className={styles.status}>{t('progress', loading)}</p>}
          <Button icon={<X />} onClick={() => cancelGrow(flow)}>{t('cancel')}</Button>
        </>
      ) : (
        <Button look="primary" icon={<Layers />} disabled={!isReady || !range || !hasBox(wizard)} onClick={() => void growLesion(flow)}>
          {t('button')}
        </Button>
      )}
    </>
  )
}

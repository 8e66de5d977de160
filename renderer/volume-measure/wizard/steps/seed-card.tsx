import { MousePointerClick } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Button } from '../../../ui/index.ts'
import type { Wizard } from '../../../lesions/index.ts'
import { tell, type Flow } from '../run/flow.ts'
import styles from './step-cards.module.css'

type SeedCardProps = { readonly flow: Flow; readonly wizard: Wizard; readonly isReady: boolean; readonly picture?: ReactNode }

export function SeedCard({ flow, wizard: { seed, busy }, isReady, picture }: SeedCardProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.auto.seed' })
  const isPicking = busy === 'picking'
  return (
    <>
      <div className={styles.withPicture}>
        {picture}
        <p className={styles.prompt}>{t('prompt')}</p>
      </div>
      <Button
        variant="primary" icon={<MousePointerClick />} className={isPicking ? styles.armed : ''} disabled={!isReady || busy === 'growing'}
        onClick={() => tell(flow, { type: 'pickSeed' })}
      >
        {t(seed ? 'repick' : 'pick')}
      </Button>
      {isPicking && <p role="status" className={styles.status}>{t('waiting')}</p>}
    </>
  )
}

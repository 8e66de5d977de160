import { Eye, Minus, Plus } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button, formatNumber, IconButton, Slider } from '../../../ui/index.ts'
import type { Wizard } from '../../../lesions/index.ts'
import { isInHu, tell, type Flow } from '../run/flow.ts'
import type { Bound } from '../run/next-wizard.ts'
import { decimalsWithin, unitWithin } from '../run/range-bounds.ts'
import { suggestAgain } from '../on-image/pick-seed.ts'
import styles from './step-cards.module.css'

type RangeCardProps = { readonly flow: Flow; readonly wizard: Wizard; readonly isReady: boolean; readonly onContinue: () => void }

export function RangeCard({ flow, wizard, isReady, onContinue }: RangeCardProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.auto' })
  const accept = () => {
    tell(flow, { type: 'rangeAccepted' })
    onContinue()
  }
  const canChange = wizard.range !== null && wizard.busy !== 'growing'
  return (
    <>
      <p className={styles.prompt}>{t('range.prompt')}</p>
      <Button variant="quiet" className={styles.automatic} disabled={!canChange || !wizard.seed} onClick={() => void suggestAgain(flow)}>
        {t('range.automatic')}
      </Button>
      {(['low', 'high'] as const).map((bound) => (
        <BoundRow key={bound} bound={bound} flow={flow} wizard={wizard} canChange={canChange} />
      ))}
      <label className={styles.switch}>
        <Eye aria-hidden />
        <span>{t('range.livePreview')}</span>
        <input
          type="checkbox" role="switch" checked={wizard.showsRange} disabled={!canChange}
          onChange={() => tell(flow, { type: 'previewSwitched' })}
        />
      </label>
      <Button variant="primary" disabled={!isReady || !canChange} onClick={accept}>
        {t('range.continue')}
      </Button>
    </>
  )
}

type BoundRowProps = { readonly bound: Bound; readonly flow: Flow; readonly wizard: Wizard; readonly canChange: boolean }

function BoundRow({ bound, flow, wizard: { range, bounds }, canChange }: BoundRowProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.auto' })
  const name = t(`range.${bound}`)
  const decimals = decimalsWithin(bounds)
  const value = Number((range?.[bound] ?? 0).toFixed(decimals))
  return (
    <div className={styles.bound}>
      <span>{`${name} · ${t(isInHu(flow) ? 'unitHu' : 'unitSignal')}`}</span>
      <Slider
        label={name} disabled={!canChange}
        min={bounds.min} max={bounds.max} step={unitWithin(bounds)} value={Math.min(bounds.max, Math.max(bounds.min, value))}
        onChange={(to) => tell(flow, { type: 'boundMoved', bound, to })}
        onCommit={(at) => tell(flow, { type: 'boundReleased', at })}
      />
      <IconButton
        label={t('range.stepDown', { bound: name })} icon={<Minus />} disabled={!canChange}
        onClick={() => tell(flow, { type: 'boundStepped', bound, by: -1 })}
      />
      <IconButton
        label={t('range.stepUp', { bound: name })} icon={<Plus />} disabled={!canChange}
        onClick={() => tell(flow, { type: 'boundStepped', bound, by: 1 })}
      />
      <output>{formatNumber(value, { decimals })}</output>
    </div>
  )
}

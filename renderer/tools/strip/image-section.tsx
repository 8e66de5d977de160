import { CaretsToAxisDashedHorizontal, CaretsToAxisDashedVertical, RotateCcw, SunMoon } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { flipImage, invertImage, standImageUp, turnImage } from '../view/view-actions.ts'
import { QuarterTurnIcon } from '../records/tool-icons.tsx'
import type { SectionProps } from './section-props.ts'
import { StripButton } from './strip-button.tsx'

export function ImageSection({ cell }: SectionProps) {
  const { t } = useTranslation('viewer')
  const { viewportId, isRebuilt, isInverted } = cell
  return (
    <>
      <StripButton
        icon={<QuarterTurnIcon />}
        text={t('toolStrip.rows.rotate90')}
        title={t('toolStrip.tools.rotate90')}
        disabled={isRebuilt}
        onClick={() => turnImage(viewportId)}
      />
      <StripButton
        icon={<CaretsToAxisDashedVertical />}
        text={t('toolStrip.rows.flipH')}
        title={t('toolStrip.tools.flipH')}
        disabled={isRebuilt}
        onClick={() => flipImage(viewportId, 'horizontal')}
      />
      <StripButton
        icon={<CaretsToAxisDashedHorizontal />}
        text={t('toolStrip.rows.flipV')}
        title={t('toolStrip.tools.flipV')}
        disabled={isRebuilt}
        onClick={() => flipImage(viewportId, 'vertical')}
      />
      <StripButton
        icon={<SunMoon />}
        text={t('toolStrip.rows.negative')}
        title={t(isInverted ? 'toolStrip.tools.negativeActive' : 'toolStrip.tools.negative')}
        pressed={isInverted}
        onClick={() => invertImage(viewportId)}
      />
      <StripButton
        icon={<RotateCcw />}
        text={t('toolStrip.rows.reset')}
        title={t('toolStrip.tools.reset')}
        onClick={() => {
          standImageUp(viewportId)
          cell.resetView()
        }}
      />
    </>
  )
}

import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { formatPercent, Slider } from '../../ui/index.ts'
import { outlineFill } from '../draw/lesion-shapes.ts'

/** Sets how opaque outlines are filled. All sliders of this kind set the same value. */
export function OutlineOpacitySlider() {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.outlineOpacity' })
  const percent = Math.round(useStore(outlineFill) * 100)
  return (
    <Slider
      label={t('label')} caption={t('label')} text={formatPercent(percent)} hint={t('title')} min={0} max={100} step={5} value={percent}
      onChange={(value) => outlineFill.setState(value / 100, true)}
    />
  )
}

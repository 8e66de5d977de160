import { Eye } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { formatPercent, Slider, tooltip } from '../../ui/index.ts'
import { outlineFill } from '../draw/lesion-shapes.ts'
import styles from './outline-opacity-slider.module.css'

/** Sets how opaque outlines are filled. All sliders of this kind set the same value. */
export function OutlineOpacitySlider({ isCompact = false }: { readonly isCompact?: boolean }) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.outlineOpacity' })
  const percent = Math.round(useStore(outlineFill) * 100)
  return (
    <div className={styles.fill} data-compact={isCompact || undefined} {...tooltip(t('title'))}>
      <Eye aria-hidden />
      <span>{t('label')}</span>
      <Slider label={t('label')} min={0} max={100} step={5} value={percent} onChange={(value) => outlineFill.setState(value / 100, true)} />
      <output>{formatPercent(percent)}</output>
    </div>
  )
}

import { useTranslation } from 'react-i18next'
import { formatMeasured, formatNumber, Notice, tooltip } from '../../ui/index.ts'
import type { SliceVolume } from '../measured/lesion-figures.ts'
import { formatCm3 } from '../results/result-text.ts'
import styles from './cards.module.css'
import { filledInSlices } from '../measured/slice-gaps.ts'
import { useActiveLesion, useStack, useUnshowable } from '../measured/use-measured-cell.ts'
import { MethodPicture } from './method-picture.tsx'
import { useDiameters } from './use-diameters.ts'

type TotalVolumeCardProps = {
  readonly result: SliceVolume | undefined
  readonly method: 'slice' | 'auto'
}

/** Large diameters have no decimals, since half a millimetre means nothing there. */
const rough = (mm: number) => (mm < 10 ? formatMeasured(mm) : formatNumber(Math.round(mm)))

/** Shows the volume and the diameters while the user draws outlines. */
export function TotalVolumeCard({ result, method }: TotalVolumeCardProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const lesion = useActiveLesion()
  const { drawing } = lesion
  const stack = useStack()
  const unshowable = useUnshowable()
  /** Nobody can see the dashed outlines on these. */
  const unseen = filledInSlices(lesion, stack).filter((slice) => unshowable.has(stack.images[slice]!.uid))
  // Outlines that have grown are not made by hand, whoever has corrected them.
  const hasGrown = method === 'auto' || drawing.grownOn !== undefined
  const diameters = useDiameters(drawing, stack)
  const lengths = diameters && { major: rough(diameters.majorMm), minor: rough(diameters.minorMm), height: rough(diameters.heightMm) }
  return (
    <section className={styles.total} data-qa="total-volume">
      <div className={styles.figure}>
        <h3>{t('slice.result')}</h3>
        <output className={styles.volume}>{formatCm3(result?.volumeCm3)}</output>
        {lengths && (
          <span className={styles.diameters} {...tooltip(t('slice.diameters', lengths))}>{Object.values(lengths).join(' × ')} mm</span>
        )}
      </div>
      <MethodPicture id={method} size={36} className={styles.picture} />
      <p className={styles.counts}>
        <span>{t(hasGrown ? 'slice.grownCount' : 'slice.manualCount', { count: result?.outlinedCount ?? 0 })}</span>
        <span>{t('slice.autoCount', { count: result?.interpolatedCount ?? 0 })}</span>
      </p>
      {method === 'auto' && drawing.kept && drawing.kept.size > 0 && <Notice tone="warning">{t('slice.withHandDrawn')}</Notice>}
      {result?.gapWarning && (
        <Notice tone="warning" role="alert">{t('slice.gapWarning', { gap: formatNumber(Math.round(result.largestGap * 10) / 10) })}</Notice>
      )}
      {unseen.length > 0 && (
        <Notice tone="warning">{t('slice.unseen', { count: unseen.length, slices: unseen.map((slice) => slice + 1).join(', ') })}</Notice>
      )}
      {result?.ignoresGaps && <Notice tone="warning" role="alert">{t('slice.interpolate.gapsIgnored')}</Notice>}
      {!result && <p className={styles.quiet}>{t(method === 'auto' ? 'auto.correct.volumePending' : 'slice.resultPending')}</p>}
    </section>
  )
}

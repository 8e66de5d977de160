/*
 * Shows a card with a grade, a headline and, if the series can be measured, the spacing and its
 * warnings. The analysis is passed in and decides between three states: still pending, failed with
 * a reason, or graded.
 */
import { useTranslation } from 'react-i18next'
import type { SliceSpacing, SliceSpacingAnalysis } from '../measured/spacing-analysis.ts'
import { GRADE_STYLE } from './grade-style.ts'
import styles from './spacing.module.css'

type SpacingCardProps = {
  /** How far apart the slices lie. It is undefined while images of the series are still being found. */
  readonly analysis: SliceSpacingAnalysis | undefined
}

/** Tells how well the series suits a volume measurement, and what could make the volume wrong. */
export function SpacingCard({ analysis }: SpacingCardProps) {
  const { t } = useTranslation('viewer')
  if (!analysis) return <p className={styles.pending}>{t('volumeMeasure.spacing.pending')}</p>
  // A failed analysis has a reason but no grade, so the look of "rough" is taken for it.
  const { className, Icon } = GRADE_STYLE[analysis.ok ? analysis.grade : 'rough']
  const headline = analysis.ok ? t(`volumeMeasure.spacing.headline.${analysis.grade}`) : t(`volumeMeasure.errors.${analysis.reason}`)
  return (
    <div role={analysis.ok ? undefined : 'alert'} className={`${styles.card} ${className}`}>
      <Icon aria-hidden />
      <strong>{headline}</strong>
      {analysis.ok && <Details spacing={analysis} />}
    </div>
  )
}

/**
 * A thickness of null gets a sentence of its own, as there is no figure to write.
 */
function Details({ spacing }: { readonly spacing: SliceSpacing }) {
  const { t } = useTranslation('viewer')
  const { spacingMm, thicknessMm, gantryTiltDeg } = spacing
  // Each name is both a flag of the spacing and a text key, and their order is the order of the
  // list. All texts are offered the tilt, rounded to one decimal: 2.04 becomes 2.0.
  const warnings = (['uneven', 'hasGaps', 'missingSlices', 'gantryTilt'] as const).filter((warning) => spacing[warning])
  return (
    <>
      <p>
        {thicknessMm === null
          ? t('volumeMeasure.spacing.detailNoThickness', { spacing: spacingMm.toFixed(2) })
          : t('volumeMeasure.spacing.detail', { spacing: spacingMm.toFixed(2), thickness: thicknessMm.toFixed(2) })}
      </p>
      {warnings.length > 0 && (
        <ul role="list" aria-label={t('volumeMeasure.warningsLabel')}>
          {warnings.map((warning) => (
            <li key={warning}>
              <span role="alert">• {t(`volumeMeasure.warnings.${warning}`, { deg: gantryTiltDeg.toFixed(1) })}</span>
            </li>
          ))}
        </ul>
      )}
    </>
  )
}

/** Shows the slice spacing in the header of the panel, or nothing if lesions cannot be measured on the series. */
import { useTranslation } from 'react-i18next'
import { formatNumber, tooltip } from '../../ui/index.ts'
import type { SliceSpacingAnalysis, SpacingGrade } from '../measured/spacing-analysis.ts'
import { GRADE_STYLE } from './grade-style.ts'
import styles from './spacing.module.css'

/**
 * Shared by the three labels below. Each of them returns null both for an undefined analysis and
 * for a failed one, so they can be placed without a check.
 */
type SpacingProps = { readonly analysis: SliceSpacingAnalysis | undefined }

/**
 * Follows the language, unlike the card with its toFixed: 1.25 is written 1,25 in Turkish.
 */
const spacingText = (spacingMm: number) => formatNumber(spacingMm, { decimals: 2 })

function Chip({ grade, text }: { readonly grade: SpacingGrade; readonly text: string }) {
  const { className, Icon } = GRADE_STYLE[grade]
  return (
    <span className={`${styles.chip} ${className}`}>
      <Icon aria-hidden />
      <span {...tooltip(text)}>{text}</span>
    </span>
  )
}

/**
 * The short grade is translated first and then put into the text of the chip, which gives "Good ·
 * 1.25 mm" in English.
 */
export function SpacingGradeChip({ analysis }: SpacingProps) {
  const { t } = useTranslation('viewer')
  if (!analysis?.ok) return null
  const { grade } = analysis
  return <Chip grade={grade} text={t('volumeMeasure.spacing.chip', { grade: t(`volumeMeasure.spacing.gradeShort.${grade}`), spacing: spacingText(analysis.spacingMm) })} />
}

/**
 * Leaves out the figure and has its own wording for each grade.
 */
export function SpacingGradeOnlyChip({ analysis }: SpacingProps) {
  const { t } = useTranslation('viewer')
  if (!analysis?.ok) return null
  const { grade } = analysis
  return <Chip grade={grade} text={t(`volumeMeasure.spacing.seriesGrade.${grade}`)} />
}

/**
 * A plain label without the colour and icon of the grade.
 */
export function SpacingDeltaLabel({ analysis }: SpacingProps) {
  const { t } = useTranslation('viewer')
  return analysis?.ok ? <span className={styles.delta}>{t('volumeMeasure.spacing.delta', { spacing: spacingText(analysis.spacingMm) })}</span> : null
}

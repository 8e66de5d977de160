import { CircleCheck, CircleDashed, TriangleAlert, type LucideIcon } from 'lucide-react'
import type { SpacingGrade } from '../measured/spacing-analysis.ts'
import styles from './spacing.module.css'

/** How each grade looks wherever it is shown; a series that cannot be measured looks "rough". */
export const GRADE_STYLE: Readonly<Record<SpacingGrade, { readonly className: string; readonly Icon: LucideIcon }>> = {
  good: { className: styles.good!, Icon: CircleCheck },
  estimate: { className: styles.estimate!, Icon: CircleDashed },
  rough: { className: styles.rough!, Icon: TriangleAlert },
}

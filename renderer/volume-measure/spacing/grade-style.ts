import { CircleCheck, CircleDashed, TriangleAlert, type LucideIcon } from 'lucide-react'
import type { SpacingGrade } from '../measured/spacing-analysis.ts'
import styles from './spacing.module.css'

/** The colour and icon of each grade. A series that cannot be measured has those of "rough". */
export const GRADE_STYLE: Readonly<Record<SpacingGrade, { readonly className: string; readonly Icon: LucideIcon }>> = {
  good: { className: styles.good!, Icon: CircleCheck },
  estimate: { className: styles.estimate!, Icon: CircleDashed },
  rough: { className: styles.rough!, Icon: TriangleAlert },
}

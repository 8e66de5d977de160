import { FIRST_HAND, type Hand } from './hand.ts'
import { initialLesionList, type LesionList } from './lesion-list.ts'

/** The lesions of one cell, and the settings of the tools that draw them. */
export type CellLesions = LesionList & {
  /** True if slices between two outlined ones count as well. Their areas are interpolated. */
  readonly interpolates: boolean
  readonly hand: Hand
}

/** The lesions of a cell in which nothing is drawn yet. */
export const newCellLesions = (viewportId: string): CellLesions => ({ ...initialLesionList(viewportId), interpolates: true, hand: FIRST_HAND })

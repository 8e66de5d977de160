import { FIRST_HAND, type Hand } from './hand.ts'
import { initialLesionList, type LesionList } from './lesion-list.ts'

/** The lesions of one cell, and the settings of the tools that draw them. */
export type CellLesions = LesionList & {
  readonly hand: Hand
}

/** The lesions of a cell in which nothing is drawn yet. */
export const newCellLesions = (viewportId: string): CellLesions => ({ ...initialLesionList(viewportId), hand: FIRST_HAND })

import { FIRST_HAND, type Hand } from './hand.ts'
import { initialLesionList, type LesionList } from './lesion-list.ts'

/** What is measured of lesions in one cell, and with what. */
export type CellLesions = LesionList & {
  /** The slices between outlines count, as if the lesion changed evenly. */
  readonly interpolates: boolean
  readonly hand: Hand
}

/** A first lesion, with nothing drawn. */
export const newCellLesions = (viewportId: string): CellLesions => ({ ...initialLesionList(viewportId), interpolates: true, hand: FIRST_HAND })

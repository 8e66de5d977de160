import { FIRST_HAND, type Hand } from './hand.ts'
import { activeLesion, initialLesionList, type LesionList } from './lesion-list.ts'
import { NOTHING_DRAWN } from './lesion.ts'
import { NONE_SHOWN, type ShownSaved } from './shown-saved.ts'

/** The lesions of one cell, and the settings of the tools that draw them. */
export type CellLesions = LesionList & {
  readonly hand: Hand
  /** Lesions that are open in the cell are drawn in any case. */
  readonly shownSaved: ShownSaved
}

/** The lesions of a cell in which nothing is drawn yet. */
export const newCellLesions = (viewportId: string): CellLesions => ({ ...initialLesionList(viewportId), hand: FIRST_HAND, shownSaved: NONE_SHOWN })

/** What the pen draws next. Whoever has taken back the first diameter begins with it anew. */
export function drawsNext({ hand: { draws }, ...list }: CellLesions): Hand['draws'] {
  const { lines } = activeLesion(list).drawing
  return draws === 'b' && !lines.a && !lines.b ? 'a' : draws
}

/**
 * The lesions that are to grow from a seed and have not yet. While the user looks at another phase or series, they wait with all that he
 * has set for them. Answers undefined if there are none.
 */
export function waitingLesions({ lesions, activeId, ...others }: CellLesions): CellLesions | undefined {
  const waiting = lesions.flatMap((lesion) => {
    const { wizard, drawing } = lesion
    if (!wizard?.seed || drawing.regions.size > 0) return []
    // A box that was still being drawn is none.
    const box = wizard.busy === 'drawingBox' ? null : wizard.box
    return { ...lesion, drawing: NOTHING_DRAWN, wizard: { ...wizard, box, busy: null, loading: null } }
  })
  if (waiting.length === 0) return undefined
  return { ...others, lesions: waiting, activeId: waiting.some(({ id }) => id === activeId) ? activeId : waiting.at(-1)!.id }
}

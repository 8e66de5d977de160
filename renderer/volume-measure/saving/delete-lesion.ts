import { cellView } from '../../imaging/index.ts'
import { isEmpty, NOTHING_DRAWN, putBackLesion, removeLesion, withSavedShown, type Lesion } from '../../lesions/index.ts'
import { allCells } from '../../session/index.ts'
import { recordOwnStep } from '../../tools/index.ts'
import { leadToChange } from '../measured/lead-to-change.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'

type Reversal = Parameters<typeof recordOwnStep>[1]

/** Takes a lesion out of the list of its cell. That is a step for undo if anything is drawn of it. What is saved of it stays. */
export function deleteLesion({ viewportId, lesions }: Pick<MeasuredCell, 'viewportId' | 'lesions'>, id: string): void {
  /** If the user has opened the saved lesion again meanwhile, the two change places, also after one of them was saved as another lesion. */
  const putBack = (lesion: Lesion, at: number, otherId?: string): Reversal => () => {
    const other = lesions.getState().lesions.find(({ id, recordId }) => id === otherId || recordId === lesion.recordId)
    lesions.setState((list) => putBackLesion(list, lesion, at, other))
    leadToChange(viewportId, lesion.id, NOTHING_DRAWN, lesion.drawing)
    return other ? putBack(other, at, lesion.id) : remove
  }
  const remove = (): Reversal => {
    const before = lesions.getState().lesions
    const at = before.findIndex((each) => each.id === id)
    const lesion = before[at]
    lesions.setState((list) => ({
      ...removeLesion(list, id),
      // Or the saved lesion would still be on the image, as if nothing had happened.
      ...(lesion?.saved && { shownSaved: withSavedShown(list.shownSaved, lesion.saved.record.id, false) }),
    }))
    return lesion ? putBack(lesion, at) : () => remove
  }
  const isCellOpen = () => allCells().some((cell) => cell.lesions === lesions)
  const drawing = lesions.getState().lesions.find((each) => each.id === id)?.drawing
  const takeBack = remove()
  if (drawing && !isEmpty(drawing)) recordOwnStep(cellView(viewportId)?.imageIds() ?? [], takeBack, isCellOpen)
}

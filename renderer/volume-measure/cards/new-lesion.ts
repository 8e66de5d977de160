import { activateLesion, addLesion, changedHand, changeLesion, isEmpty, newLesionId, type Method } from '../../lesions/index.ts'
import { measuredIn, type MeasuredCell } from '../measured/measured-cell.ts'
import { ownColor } from '../results/own-color.ts'
import { savedOf } from '../results/study-results.ts'
import { defaultName, nameOf } from '../saving/build-record.ts'

/**
 * Begins a new lesion. The others stay on the image. One that is still empty is taken, or the list would fill with these. Without a method,
 * the user is asked to choose one. The pen adds again, since there is nothing yet that it could erase.
 */
export function beginNewLesion(cell: MeasuredCell, method: Method | null): void {
  const measured = measuredIn(cell)
  const empty = measured.lesions.find(({ drawing, saved, former, wizard }) => isEmpty(drawing) && !saved && !former && !wizard?.seed)
  const id = empty?.id ?? newLesionId(cell.viewportId)
  const names = [...measured.lesions.map(nameOf), ...savedOf(measured.series).map(({ name }) => name)]
  const isTaken = (n: number) => names.includes(defaultName(n))
  const color = ownColor(id)
  cell.lesions.setState((now) => ({
    ...changeLesion(empty ? activateLesion(now, id) : addLesion(now, id, isTaken), id, (lesion) => ({ ...lesion, method, kind: method, color })),
    hand: changedHand(now.hand, { pen: 'add', brush: 'add' }),
  }))
}

import { addLesion, changedHand, changeLesion, chooseLesionMethod, newLesionId, type Method } from '../../lesions/index.ts'
import { measuredIn, type MeasuredCell } from '../measured/measured-cell.ts'
import { ownColor } from '../results/own-color.ts'
import { savedOf } from '../results/study-results.ts'
import { defaultName, nameOf } from '../saving/build-record.ts'

/**
 * Begins a new lesion. The others stay on the image. Without a method, the user is asked to choose one. The pen adds again, since there is
 * nothing yet that it could erase.
 */
export function beginNewLesion(cell: MeasuredCell, method: Method | null): void {
  const id = newLesionId(cell.viewportId)
  const measured = measuredIn(cell)
  const names = [...measured.lesions.map(nameOf), ...savedOf(measured.series).map(({ name }) => name)]
  const isTaken = (n: number) => names.includes(defaultName(n))
  const color = ownColor(id)
  cell.lesions.setState((now) => ({
    ...changeLesion(addLesion(now, id, isTaken), id, (lesion) => ({ ...chooseLesionMethod(lesion, method), color })),
    hand: changedHand(now.hand, { pen: 'add', brush: 'add' }),
  }))
}

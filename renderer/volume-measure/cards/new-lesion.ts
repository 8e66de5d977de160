import { addLesion, changedHand, changeLesion, chooseLesionMethod, freeColor, newLesionId, type Method } from '../../lesions/index.ts'
import { measuredIn, type MeasuredCell } from '../measured/measured-cell.ts'
import { savedOf } from '../results/study-results.ts'
import { defaultName, nameOf } from '../saving/build-record.ts'

/** A colour that tells the lesion from the others of the cell and from the saved ones, with which it is seen in 3-D later. */
export function ownColor(cell: MeasuredCell, lesionId: string): string {
  const { lesions, series } = measuredIn(cell)
  return freeColor([...lesions.filter(({ id }) => id !== lesionId), ...savedOf(series)].map(({ color }) => color))
}

/**
 * Begins a new lesion. The others stay on the image. Without a method, the user is asked to choose one. The pen adds again, since there is
 * nothing yet that it could erase.
 */
export function beginNewLesion(cell: MeasuredCell, method: Method | null): void {
  const id = newLesionId(cell.viewportId)
  const { lesions, series } = measuredIn(cell)
  const names = [...lesions.map(nameOf), ...savedOf(series).map(({ name }) => name)]
  const isTaken = (n: number) => names.includes(defaultName(n))
  const color = ownColor(cell, id)
  cell.lesions.setState((now) => ({
    ...changeLesion(addLesion(now, id, isTaken), id, (lesion) => ({ ...chooseLesionMethod(lesion, method), color })),
    hand: changedHand(now.hand, { pen: 'add', brush: 'add' }),
  }))
}

import { addLesion, changeLesion, chooseLesionMethod, newLesionId, type Method } from '../../lesions/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'
import { giveOwnColors } from '../saving/own-colors.ts'

/** Beside the others, which stay on the image. Without a method the user chooses one. */
export function beginNewLesion(cell: MeasuredCell, method: Method | null): void {
  const id = newLesionId(cell.viewportId)
  cell.lesions.setState((now) => changeLesion(addLesion(now, id), id, (lesion) => chooseLesionMethod(lesion, method)))
  giveOwnColors(cell)
}

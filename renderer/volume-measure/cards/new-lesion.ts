import { addLesion, changeLesion, chooseLesionMethod, newLesionId, type Method } from '../../lesions/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'

/** Begins a new lesion. The others stay on the image. Without a method, the user is asked to choose one. */
export function beginNewLesion(cell: MeasuredCell, method: Method | null): void {
  const id = newLesionId(cell.viewportId)
  cell.lesions.setState((now) => changeLesion(addLesion(now, id), id, (lesion) => chooseLesionMethod(lesion, method)))
}

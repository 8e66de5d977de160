import { addLesion, changeLesion, chooseLesionMethod, newLesionId, type Method } from '../../lesions/index.ts'
import { measuredIn, type MeasuredCell } from '../measured/measured-cell.ts'
import { savedOf } from '../results/study-results.ts'
import { defaultName, nameOf } from '../saving/build-record.ts'

/** Begins a new lesion. The others stay on the image. Without a method, the user is asked to choose one. */
export function beginNewLesion(cell: MeasuredCell, method: Method | null): void {
  const id = newLesionId(cell.viewportId)
  const { lesions, series } = measuredIn(cell)
  const names = [...lesions.map(nameOf), ...savedOf(series).map(({ name }) => name)]
  const isTaken = (n: number) => names.includes(defaultName(n))
  cell.lesions.setState((now) => changeLesion(addLesion(now, id, isTaken), id, (lesion) => chooseLesionMethod(lesion, method)))
}

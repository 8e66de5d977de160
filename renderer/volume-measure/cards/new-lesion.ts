import { cellLesions } from '../lesions/cell-lesions.ts'
import { addLesion, changeLesion, chooseLesionMethod, newLesionId } from '../lesions/lesion-list.ts'
import type { Method } from '../lesions/lesion.ts'
import { giveOwnColors } from '../saving/own-colors.ts'

/** Beside the others, which stay on the image. Without a method the user chooses one. */
export function beginNewLesion(viewportId: string, method: Method | null): void {
  const id = newLesionId(viewportId)
  cellLesions(viewportId).setState((now) => changeLesion(addLesion(now, id), id, (lesion) => chooseLesionMethod(lesion, method)))
  giveOwnColors(viewportId)
}

/** What choosing a method means for the lesion that is worked on. */
import { reportUsage } from '../../analytics/index.ts'
import { beginNewLesion } from '../cards/new-lesion.ts'
import { cellLesions } from '../lesions/cell-lesions.ts'
import { activeLesion, changeLesion, chooseLesionMethod } from '../lesions/lesion-list.ts'
import type { Lesion, Method } from '../lesions/lesion.ts'
import type { SliceSpacingAnalysis } from '../lesions/spacing-analysis.ts'
import { isEmpty, methodOf } from '../saving/unsaved.ts'

type MethodState = 'start' | 'continue' | 'startNew'

/** Outlines and diameters are two measurements. Both ways to outlines go on with the same ones. */
export function methodState(lesion: Lesion, method: Method): MethodState {
  if (isEmpty(lesion.drawing)) return 'start'
  return (methodOf(lesion) === 'abc') === (method === 'abc') ? 'continue' : 'startNew'
}

export function chooseMethod(viewportId: string, method: Method, modality: string, spacing: SliceSpacingAnalysis | undefined): void {
  const cell = cellLesions(viewportId)
  const active = activeLesion(cell.getState())
  if (methodState(active, method) === 'startNew') beginNewLesion(viewportId, method)
  else cell.setState((now) => changeLesion(now, active.id, (lesion) => chooseLesionMethod(lesion, method)))
  reportUsage({ type: 'volumeMeasured', step: 'method_chosen', method, modality, ...(spacing?.ok && { spacingGrade: spacing.grade }) })
}

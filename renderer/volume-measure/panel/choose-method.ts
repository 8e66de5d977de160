/** What choosing a method means for the lesion that is worked on. */
import { reportUsage } from '../../analytics/index.ts'
import { beginNewLesion } from '../cards/new-lesion.ts'
import { activeLesion, changeLesion, chooseLesionMethod, type Lesion, type Method } from '../../lesions/index.ts'
import { measuredSeriesOf, spacingIn, type MeasuredCell } from '../measured/measured-cell.ts'
import { isEmpty, methodOf } from '../saving/unsaved.ts'

type MethodState = 'start' | 'continue' | 'startNew'

/** Outlines and diameters are two measurements. Both ways to outlines go on with the same ones. */
export function methodState(lesion: Lesion, method: Method): MethodState {
  if (isEmpty(lesion.drawing)) return 'start'
  return (methodOf(lesion) === 'abc') === (method === 'abc') ? 'continue' : 'startNew'
}

export function chooseMethod(cell: MeasuredCell, method: Method): void {
  const active = activeLesion(cell.lesions.getState())
  if (methodState(active, method) === 'startNew') beginNewLesion(cell, method)
  else cell.lesions.setState((now) => changeLesion(now, active.id, (lesion) => chooseLesionMethod(lesion, method)))
  const { modality } = measuredSeriesOf(cell.listed.getState())
  const spacing = spacingIn(cell)
  reportUsage({ type: 'volumeMeasured', step: 'method_chosen', method, modality, ...(spacing?.ok && { spacingGrade: spacing.grade }) })
}

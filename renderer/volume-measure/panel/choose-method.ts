/** Applies the chosen method to the active lesion, or begins a new one. */
import { reportUsage } from '../../analytics/index.ts'
import { beginNewLesion } from '../cards/new-lesion.ts'
import { activeLesion, changeLesion, chooseLesionMethod, isEmpty, methodOf, type Lesion, type Method } from '../../lesions/index.ts'
import { measuredSeriesOf, spacingIn, type MeasuredCell } from '../measured/measured-cell.ts'
import { ownColor } from '../results/own-color.ts'

type MethodState = 'start' | 'continue' | 'startNew'

/**
 * A lesion is measured either by outlines or by diameters. The two methods that make outlines can continue each other's
 * work; any other change needs a new lesion.
 */
export function methodState(lesion: Lesion, method: Method): MethodState {
  if (isEmpty(lesion.drawing)) return 'start'
  return (methodOf(lesion) === 'abc') === (method === 'abc') ? 'continue' : 'startNew'
}

export function chooseMethod(cell: MeasuredCell, method: Method): void {
  const active = activeLesion(cell.lesions.getState())
  const state = methodState(active, method)
  if (state === 'startNew') beginNewLesion(cell, method)
  else {
    // When the cell began its first lesion, it did not know the saved ones yet.
    const color = state === 'start' ? ownColor(active.id) : active.color
    cell.lesions.setState((now) => changeLesion(now, active.id, (lesion) => ({ ...chooseLesionMethod(lesion, method), color })))
  }
  const { modality } = measuredSeriesOf(cell.listed.getState())
  const spacing = spacingIn(cell)
  reportUsage({ type: 'volumeMeasured', step: 'method_chosen', method, modality, ...(spacing?.ok && { spacingGrade: spacing.grade }) })
}

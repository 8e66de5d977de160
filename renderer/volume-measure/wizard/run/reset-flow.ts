import { cellLesions } from '../../lesions/cell-lesions.ts'
import { editLesion } from '../../lesions/edit-lesion.ts'
import { changeLesion } from '../../lesions/lesion-list.ts'
import { reportStep, type Flow } from './flow.ts'
import { abandonGrow } from './grow-lesion.ts'
import { withoutGrown } from './grown-drawing.ts'

/** The wizard begins anew. What was drawn before the lesion first grew stays; undo brings back the rest. */
export function resetFlow(flow: Flow): void {
  abandonGrow(flow)
  editLesion(flow.viewportId, flow.lesionId, withoutGrown)
  cellLesions(flow.viewportId).setState((cell) => changeLesion(cell, flow.lesionId, (lesion) => ({ ...lesion, wizard: null })))
  reportStep(flow, { step: 'reset' })
}

import { changeLesion } from '../../../lesions/index.ts'
import { editLesion } from '../../measured/edit-lesion.ts'
import { reportStep, type Flow } from './flow.ts'
import { abandonGrow } from './grow-lesion.ts'
import { withoutGrown } from './grown-drawing.ts'

/** The wizard begins anew. What was drawn before the lesion first grew stays; undo brings back the rest. */
export function resetFlow(flow: Flow): void {
  abandonGrow(flow)
  editLesion(flow.cell, flow.lesionId, withoutGrown)
  flow.cell.lesions.setState((list) => changeLesion(list, flow.lesionId, (lesion) => ({ ...lesion, wizard: null })))
  reportStep(flow, { step: 'reset' })
}

import { changeLesion } from '../../../lesions/index.ts'
import { editLesion } from '../../measured/edit-lesion.ts'
import { reportStep, type Flow } from './flow.ts'
import { abandonGrow } from './grow-lesion.ts'
import { withoutGrown } from './grown-drawing.ts'

/**
 * Starts the semi-automatic method anew. Outlines drawn before the lesion first grew stay, and undo brings back the
 * others.
 */
export function resetFlow(flow: Flow): void {
  abandonGrow(flow)
  editLesion(flow.cell, flow.lesionId, withoutGrown)
  flow.cell.lesions.setState((list) => changeLesion(list, flow.lesionId, (lesion) => ({ ...lesion, wizard: null })))
  reportStep(flow, { step: 'reset' })
}

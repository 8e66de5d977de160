import { activeLesion, type LesionList } from '../../lesions/index.ts'
import { endAll } from '../../ui/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'
import styles from './draw.module.css'
import { layPenDown, penIn } from './pen.ts'

/** What an outline would be drawn for. Drawing one on a lesion that is measured by its diameters would discard these. */
function purposeOf(list: LesionList): string {
  const { id, method } = activeLesion(list)
  return `${id} ${method === 'auto' ? 'slice' : method}`
}

const penStateOf = (cell: MeasuredCell) => {
  const list = cell.lesions.getState()
  return { draws: penIn(cell), mode: list.hand.mode, purpose: purposeOf(list) }
}

/**
 * Shows the cursor of the chosen pen over the image. Calls `onChange` when the user chooses another pen or another lesion
 * to measure, and puts the pen down for another lesion. Answers a function that ends this.
 */
export function followPen(cell: MeasuredCell, element: HTMLElement, onChange: () => void): () => void {
  const showCursor = () => {
    const { draws, mode } = penStateOf(cell)
    element.classList.toggle(styles.draws!, draws !== null)
    element.classList.toggle(styles.paints!, draws === 'outline' && mode === 'brush')
  }
  showCursor()
  let followed = penStateOf(cell)
  const follow = () => {
    const [now, before] = [penStateOf(cell), followed]
    followed = now
    const isForAnother = now.purpose !== before.purpose
    if (now.draws === before.draws && now.mode === before.mode && !isForAnother) return
    showCursor()
    onChange()
    if (isForAnother) layPenDown(cell)
  }
  const unfollow = endAll([cell.lesions.subscribe(follow), cell.tools.activeTool.subscribe(follow)])
  return () => {
    unfollow()
    element.classList.remove(styles.draws!, styles.paints!)
  }
}

import { activeLesion, type Lesion } from '../../lesions/index.ts'
import { endAll } from '../../ui/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'
import styles from './draw.module.css'
import { layPenDown, penIn } from './pen.ts'

type Purpose = Pick<Lesion, 'id' | 'method'>

/**
 * Whoever outlines one lesion after the other keeps the pen. The two methods that make outlines continue each other's work, but a further
 * lesion that grows begins with a click. Drawing an outline on a lesion that is measured by its diameters would discard these.
 */
const keepsPen = (before: Purpose, now: Purpose): boolean =>
  now.id === before.id
    ? now.method === before.method || [now, before].every(({ method }) => method === 'slice' || method === 'auto')
    : now.method === 'slice' && before.method === 'slice'

const penStateOf = (cell: MeasuredCell) => {
  const list = cell.lesions.getState()
  return { draws: penIn(cell), mode: list.hand.mode, purpose: activeLesion(list) }
}

/**
 * Shows the cursor of the chosen pen over the image. Calls `onChange` when the user chooses another pen or another lesion
 * to measure, and puts the pen down where it is not wanted any more. Answers a function that ends this.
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
    const isKept = keepsPen(before.purpose, now.purpose)
    if (now.draws === before.draws && now.mode === before.mode && isKept && now.purpose.id === before.purpose.id) return
    showCursor()
    onChange()
    if (!isKept) layPenDown(cell)
  }
  const unfollow = endAll([cell.lesions.subscribe(follow), cell.tools.activeTool.subscribe(follow)])
  return () => {
    unfollow()
    element.classList.remove(styles.draws!, styles.paints!)
  }
}

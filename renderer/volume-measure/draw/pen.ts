/** The pen is what the user draws lesions with. He has it in hand as long as the lesion tool is the tool of the cell. */
import { activateLesion, changedHand, drawsNext, type Hand } from '../../lesions/index.ts'
import { DEFAULT_TOOL } from '../../tools/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'

type CellWithPen = Pick<MeasuredCell, 'lesions' | 'tools'>

/** What the pen draws, or null if the user has another tool in hand. */
export const penIn = ({ lesions, tools }: CellWithPen): Hand['draws'] | null =>
  tools.activeTool.getState() === 'lesion' ? drawsNext(lesions.getState()) : null

export const changeHand = ({ lesions }: Pick<CellWithPen, 'lesions'>, change: Partial<Hand>): void =>
  lesions.setState(({ hand }) => ({ hand: changedHand(hand, change) }))

export function takePen(cell: CellWithPen, change: Partial<Hand> & Pick<Hand, 'draws'>): void {
  changeHand(cell, change)
  cell.lesions.setState((list) => activateLesion(list, list.activeId))
  cell.tools.select('lesion')
}

export function layPenDown({ tools }: CellWithPen): void {
  if (tools.activeTool.getState() === 'lesion') tools.select(DEFAULT_TOOL)
}

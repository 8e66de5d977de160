/** What draws lesions. The user has it in hand while the cell's tool is the one for lesions, and puts it down with that. */
import { changedHand, type Hand } from '../../lesions/index.ts'
import { DEFAULT_TOOL } from '../../tools/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'

type CellWithPen = Pick<MeasuredCell, 'lesions' | 'tools'>

/** What it draws; null while the user has another tool in hand. */
export const penIn = ({ lesions, tools }: CellWithPen): Hand['draws'] | null =>
  tools.activeTool.getState() === 'lesion' ? lesions.getState().hand.draws : null

export const changeHand = ({ lesions }: Pick<CellWithPen, 'lesions'>, change: Partial<Hand>): void =>
  lesions.setState(({ hand }) => ({ hand: changedHand(hand, change) }))

export function takePen(cell: CellWithPen, change: Partial<Hand> & Pick<Hand, 'draws'>): void {
  changeHand(cell, change)
  if (cell.tools.activeTool.getState() !== 'lesion') cell.tools.select('lesion')
}

export function layPenDown({ tools }: CellWithPen): void {
  if (tools.activeTool.getState() === 'lesion') tools.select(DEFAULT_TOOL)
}

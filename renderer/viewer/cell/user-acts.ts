import { NOTHING_DRAWN, type CellLesions } from '../../lesions/index.ts'
import { DEFAULT_TOOL, type ToolId } from '../../tools/index.ts'
import type { CellState } from '../state/cell-state.ts'

/** What tells of the user in a cell. Most of it can also be done with keys, or beside the cell. */
export type UserTraces = Pick<CellState, 'planeChoice' | 'typedWindow' | 'saved'> & Pick<CellLesions, 'lesions'> & {
  /** Whether he has just pressed or turned the wheel on the picture or its controls. */
  readonly isHandled: boolean
  readonly activeTool: ToolId
  readonly isPlaying: boolean
}

/** Whether the user has done something in a cell. Until then it goes on to the first slice while the scan finds the images. */
export const hasActed = ({ isHandled, activeTool, isPlaying, planeChoice, typedWindow, saved, lesions }: UserTraces): boolean =>
  isHandled || activeTool !== DEFAULT_TOOL || isPlaying || planeChoice !== null || typedWindow !== undefined || saved.shown !== undefined
  || lesions.some(({ drawing }) => drawing !== NOTHING_DRAWN)

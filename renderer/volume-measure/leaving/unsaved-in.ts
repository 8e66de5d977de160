/** The lesions that the user would lose if he left something now. */
import { isEmpty, type Lesion } from '../../lesions/index.ts'
import { measuredSeriesOf, type MeasuredCell } from '../measured/measured-cell.ts'
import { resultsOfStudy, savedOf } from '../results/study-results.ts'
import { lesionsToLose, type LeaveScope } from '../saving/unsaved.ts'

/** The cells that the user is about to leave, and whether this concerns all their lesions or only the active ones. */
export type LeftCells = {
  readonly cells: readonly MeasuredCell[]
  readonly scope: LeaveScope
}

export type Unsaved = { readonly cell: MeasuredCell; readonly lesion: Lesion }

export const savedWith = ({ listed }: MeasuredCell) => savedOf(measuredSeriesOf(listed.getState()))

export const unsavedIn = ({ cells, scope }: LeftCells): readonly Unsaved[] =>
  cells.flatMap((cell) => {
    const list = cell.lesions.getState()
    // The study's file is read only once something is measured.
    if (list.lesions.every(({ drawing }) => isEmpty(drawing))) return []
    return lesionsToLose(list, savedWith(cell), scope).map((lesion) => ({ cell, lesion }))
  })

export const isLeaveDirty = (cells: readonly MeasuredCell[]): boolean => unsavedIn({ cells, scope: 'all' }).length > 0

/** True if the user has switched storing off for the study of one of these lesions. */
export const isOnScreenOnly = (left: LeftCells): boolean =>
  unsavedIn(left).some(({ cell }) => !resultsOfStudy(measuredSeriesOf(cell.listed.getState()).studyInstanceUID).state.getState().remember)

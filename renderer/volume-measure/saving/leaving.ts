/** Asks the user before an action that would lose lesions. The action waits until each of them is saved or discarded. */
import { createStore } from 'zustand/vanilla'
import type { Lesion } from '../../lesions/index.ts'
import { editLesion, emptyLesion } from '../measured/edit-lesion.ts'
import { measuredSeriesOf, type MeasuredCell } from '../measured/measured-cell.ts'
import { resultsOfStudy, savedOf } from '../results/study-results.ts'
import { followSaved } from './open-saved.ts'
import { saveLesions, saves, savesEnded } from './save-lesions.ts'
import { isEmpty, lesionsToLose, type LeaveScope } from './unsaved.ts'

/** The cells that the user is about to leave, and whether this concerns all their lesions or only the active ones. */
type Leaving = { readonly cells: readonly MeasuredCell[]; readonly scope: LeaveScope }

type PendingLeave = Leaving & {
  readonly proceed: () => void
  readonly stay: () => void
  readonly isSaving: boolean
  /** The lesions that could not be saved after the user has asked for it. */
  readonly left: readonly Unsaved[]
}

export type Unsaved = { readonly cell: MeasuredCell; readonly lesion: Lesion }

export const pendingLeave = createStore((): { readonly leave: PendingLeave | null } => ({ leave: null }))

const savedWith = ({ listed }: MeasuredCell) => savedOf(measuredSeriesOf(listed.getState()))

export const unsavedIn = ({ cells, scope }: Leaving): readonly Unsaved[] =>
  cells.flatMap((cell) => {
    const list = cell.lesions.getState()
    // The study's file is read only once something is measured.
    if (list.lesions.every(({ drawing }) => isEmpty(drawing))) return []
    return lesionsToLose(list, savedWith(cell), scope).map((lesion) => ({ cell, lesion }))
  })

export const isLeaveDirty = (cells: readonly MeasuredCell[]): boolean => unsavedIn({ cells, scope: 'all' }).length > 0

/** True if "Save" would keep some of the lesions only until the window closes, since the user has switched storing off. */
export const isSavedOnScreenOnly = (leaving: Leaving): boolean =>
  unsavedIn(leaving).some(({ cell }) => !resultsOfStudy(measuredSeriesOf(cell.listed.getState()).studyInstanceUID).state.getState().remember)

/**
 * Calls `proceed` once nothing can be lost any more. That may be at once, or after the user has answered. If he
 * cancels, `stay` is called.
 */
export function requestLeave(leaving: Leaving, proceed: () => void, stay: () => void = () => {}): void {
  // A newer request cancels the one before it.
  cancelLeave()
  if (unsavedIn(leaving).length === 0) return proceed()
  const leave = { ...leaving, proceed, stay, isSaving: false, left: [] }
  // Lesions that are being saved at the moment are not asked about. The question waits until this has ended.
  if (saves.getState().running.size > 0) void whileSaving(leave, savesEnded()).then((left) => left && pendingLeave.setState({ leave }))
  else pendingLeave.setState({ leave })
}

/**
 * Waits for saving and proceeds if no lesion is left unsaved. Otherwise it answers those that are, or undefined if the
 * user has cancelled meanwhile.
 */
async function whileSaving(leave: PendingLeave, saved: Promise<unknown>): Promise<readonly Unsaved[] | undefined> {
  const saving = { ...leave, isSaving: true }
  pendingLeave.setState({ leave: saving })
  await saved
  if (pendingLeave.getState().leave !== saving) return undefined
  const left = unsavedIn(leave)
  if (left.length > 0) return left
  proceedWith(leave)
  return undefined
}

export function cancelLeave(): void {
  const { leave } = pendingLeave.getState()
  pendingLeave.setState({ leave: null })
  leave?.stay()
}

function proceedWith({ proceed }: PendingLeave): void {
  pendingLeave.setState({ leave: null })
  proceed()
}

/** Discards the unsaved changes and proceeds. Undo can still bring them back while the series stays in its cell. */
export function discardAndLeave(): void {
  const { leave } = pendingLeave.getState()
  if (!leave) return
  for (const { cell, lesion: { id, saved } } of unsavedIn(leave)) {
    // If another window has deleted the saved lesion, there is nothing to return to.
    const isKept = savedWith(cell).some((record) => record.id === saved?.record.id)
    if (saved && isKept) editLesion(cell, id, () => saved.drawing)
    else emptyLesion(cell, id)
    followSaved(cell)
  }
  proceedWith(leave)
}

export async function saveAndLeave(): Promise<void> {
  const { leave } = pendingLeave.getState()
  if (!leave || leave.isSaving) return
  const unsaved = unsavedIn(leave)
  const saved = Promise.all(leave.cells.map((cell) =>
    saveLesions(cell, unsaved.filter((each) => each.cell === cell).map(({ lesion }) => lesion.id))))
  const left = await whileSaving(leave, saved)
  if (left) pendingLeave.setState({ leave: { ...leave, left } })
}

/** Asks the user before an action that would lose lesions. The action waits until each of them is saved or discarded. */
import { createStore } from 'zustand/vanilla'
import type { VolumeStoreError } from '#shared/lesions/volume-records.ts'
import type { Lesion } from '../../lesions/index.ts'
import { editLesion, emptyLesion } from '../measured/edit-lesion.ts'
import { measuredSeriesOf, type MeasuredCell } from '../measured/measured-cell.ts'
import type { ResultsList } from '../results/results-list.ts'
import { listsOnScreenOnly, resultsOfStudy, savedOf } from '../results/study-results.ts'
import { followSaved } from './open-saved.ts'
import { saveLesions, saves, savesEnded } from './save-lesions.ts'
import { isEmpty, lesionsToLose, type LeaveScope } from './unsaved.ts'

/** The cells that the user is about to leave, and whether this concerns all their lesions or only the active ones. */
type Leaving = {
  readonly cells: readonly MeasuredCell[]
  readonly scope: LeaveScope
  /** True if the window is about to close. Then lesions that were saved on screen only are lost as well. */
  readonly isClosing?: boolean
}

export type PendingLeave = Leaving & {
  readonly proceed: () => void
  readonly stay: () => void
  readonly isSaving: boolean
  /** The lesions that could not be saved after the user has asked for it. */
  readonly left: readonly Unsaved[]
  /** Why the user's measurements cannot be stored on this computer. */
  readonly refused?: VolumeStoreError | undefined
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

const loses = (leaving: Leaving): boolean => unsavedIn(leaving).length > 0 || (leaving.isClosing === true && listsOnScreenOnly().length > 0)

/** The studies of these lesions for which the user has switched storing off. */
function notStored(leaving: Leaving): readonly ResultsList[] {
  const lists = unsavedIn(leaving).map(({ cell }) => resultsOfStudy(measuredSeriesOf(cell.listed.getState()).studyInstanceUID))
  return [...new Set([...lists.filter(({ state }) => !state.getState().remember), ...(leaving.isClosing ? listsOnScreenOnly() : [])])]
}

/** True if "Save" would keep some of the lesions only until the window closes, unless the user allows to store them. */
export const isSavedOnScreenOnly = (leaving: Leaving): boolean => notStored(leaving).length > 0

/**
 * Calls `proceed` once nothing can be lost any more. That may be at once, or after the user has answered. If he
 * cancels, `stay` is called.
 */
export function requestLeave(leaving: Leaving, proceed: () => void, stay: () => void = () => {}): void {
  // A newer request cancels the one before it.
  cancelLeave()
  if (!loses(leaving)) return proceed()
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
  if (loses(leave)) return unsavedIn(leave)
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
  if (leave.isClosing) for (const list of listsOnScreenOnly()) list.dropHeld()
  for (const { cell, lesion: { id, saved } } of unsavedIn(leave)) {
    // If another window has deleted the saved lesion, there is nothing to return to.
    const isKept = savedWith(cell).some((record) => record.id === saved?.record.id)
    if (saved && isKept) editLesion(cell, id, () => saved.drawing)
    else emptyLesion(cell, id)
    followSaved(cell)
  }
  proceedWith(leave)
}

/** Saves what would be lost. Before the window closes this needs the file, so storing is switched on, as the question has said. */
export async function saveAndLeave(): Promise<void> {
  const { leave } = pendingLeave.getState()
  if (!leave || leave.isSaving) return
  const unsaved = unsavedIn(leave)
  let refused: VolumeStoreError | undefined
  const save = async () => {
    for (const list of leave.isClosing ? notStored(leave) : []) {
      const reply = await list.setRemember(true)
      if (!reply.ok) refused = reply.code === 'changed' ? 'write_failed' : reply.code
    }
    await Promise.all(leave.cells.map((cell) => saveLesions(cell, unsaved.filter((each) => each.cell === cell).map(({ lesion }) => lesion.id))))
  }
  const left = await whileSaving(leave, save())
  if (left) pendingLeave.setState({ leave: { ...leave, left, refused } })
}

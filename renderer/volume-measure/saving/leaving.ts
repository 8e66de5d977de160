/** Before anything that would lose a lesion, the user is asked. Nothing goes on before each one is saved or given up. */
import { createStore } from 'zustand/vanilla'
import type { Lesion } from '../../lesions/index.ts'
import { editLesion, emptyLesion } from '../measured/edit-lesion.ts'
import { measuredSeriesOf, type MeasuredCell } from '../measured/measured-cell.ts'
import { savedOf } from '../results/study-results.ts'
import { saveLesions, saves, savesEnded } from './save-lesions.ts'
import { isEmpty, lesionsToLose, type LeaveScope } from './unsaved.ts'

/** What the user is about to leave. */
type Leaving = { readonly cells: readonly MeasuredCell[]; readonly scope: LeaveScope }

type PendingLeave = Leaving & {
  readonly proceed: () => void
  readonly stay: () => void
  readonly isSaving: boolean
  /** The user has asked for all to be saved, and these could not be. */
  readonly left: readonly Unsaved[]
}

export type Unsaved = { readonly cell: MeasuredCell; readonly lesion: Lesion }

export const pendingLeave = createStore((): { readonly leave: PendingLeave | null } => ({ leave: null }))

const savedWith = ({ listed }: MeasuredCell) => savedOf(measuredSeriesOf(listed.getState()))

const unsavedIn = ({ cells, scope }: Leaving): readonly Unsaved[] =>
  cells.flatMap((cell) => {
    const list = cell.lesions.getState()
    // The study's file is read only for who measures.
    if (list.lesions.every(({ drawing }) => isEmpty(drawing))) return []
    return lesionsToLose(list, savedWith(cell), scope).map((lesion) => ({ cell, lesion }))
  })

export const isLeaveDirty = (cells: readonly MeasuredCell[]): boolean => unsavedIn({ cells, scope: 'all' }).length > 0

/** `proceed` runs at once where there is nothing to lose. */
export function requestLeave(leaving: Leaving, proceed: () => void, stay: () => void = () => {}): void {
  // Whoever asks later asks for something else.
  cancelLeave()
  if (unsavedIn(leaving).length === 0) return proceed()
  const leave = { ...leaving, proceed, stay, isSaving: false, left: [] }
  // What is on its way into the file is not to be asked about.
  if (saves.getState().running.size > 0) void whileSaving(leave, savesEnded()).then((left) => left && pendingLeave.setState({ leave }))
  else pendingLeave.setState({ leave })
}

/** Proceeds if nothing is left to lose then. Otherwise it answers what is, unless the user has thought better of it. */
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

/** Undo can bring it back for as long as the series stays in its cell. */
export function discardAndLeave(): void {
  const { leave } = pendingLeave.getState()
  if (!leave) return
  for (const { cell, lesion: { id, saved } } of unsavedIn(leave)) {
    // Another window may have deleted it.
    const isKept = savedWith(cell).some((record) => record.id === saved?.record.id)
    if (saved && isKept) editLesion(cell, id, () => saved.drawing)
    else emptyLesion(cell, id)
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

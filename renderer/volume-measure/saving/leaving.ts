/** Before anything that would lose a lesion, the user is asked. Nothing goes on before each one is saved or given up. */
import { createStore } from 'zustand/vanilla'
import { cellLesions } from '../lesions/cell-lesions.ts'
import { editLesion, emptyLesion } from '../lesions/edit-lesion.ts'
import type { Lesion } from '../lesions/lesion.ts'
import { savedOf } from '../results/study-results.ts'
import { saveLesions, saves, savesEnded } from './save-lesions.ts'
import { lesionsToLose, type LeaveScope } from './unsaved.ts'

type Place = { readonly viewportIds: readonly string[]; readonly scope: LeaveScope }

type PendingLeave = Place & {
  readonly proceed: () => void
  readonly stay: () => void
  readonly isSaving: boolean
  /** The user has asked for all to be saved, and these could not be. */
  readonly left: readonly Unsaved[]
}

export type Unsaved = { readonly viewportId: string; readonly lesion: Lesion }

export const pendingLeave = createStore((): { readonly leave: PendingLeave | null } => ({ leave: null }))

const unsavedIn = ({ viewportIds, scope }: Place): readonly Unsaved[] =>
  viewportIds.flatMap((viewportId) => {
    const cell = cellLesions(viewportId).getState()
    return lesionsToLose(cell, savedOf(cell.series), scope).map((lesion) => ({ viewportId, lesion }))
  })

export const isLeaveDirty = (viewportIds: readonly string[]): boolean => unsavedIn({ viewportIds, scope: 'all' }).length > 0

/** `proceed` runs at once where there is nothing to lose. */
export function requestLeave(place: Place, proceed: () => void, stay: () => void = () => {}): void {
  // Whoever asks later asks for something else.
  cancelLeave()
  if (unsavedIn(place).length === 0) return proceed()
  const leave = { ...place, proceed, stay, isSaving: false, left: [] }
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
  for (const { viewportId, lesion: { id, saved } } of unsavedIn(leave)) {
    // Another window may have deleted it.
    const isKept = savedOf(cellLesions(viewportId).getState().series).some((record) => record.id === saved?.record.id)
    if (saved && isKept) editLesion(viewportId, id, () => saved.drawing)
    else emptyLesion(viewportId, id)
  }
  proceedWith(leave)
}

export async function saveAndLeave(): Promise<void> {
  const { leave } = pendingLeave.getState()
  if (!leave || leave.isSaving) return
  const unsaved = unsavedIn(leave)
  const saved = Promise.all(leave.viewportIds.map((viewportId) =>
    saveLesions(viewportId, unsaved.filter((each) => each.viewportId === viewportId).map(({ lesion }) => lesion.id))))
  const left = await whileSaving(leave, saved)
  if (left) pendingLeave.setState({ leave: { ...leave, left } })
}

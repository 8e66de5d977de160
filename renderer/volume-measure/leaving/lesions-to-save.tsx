/** Lets the user save lesions, or discard them, when he is asked before he leaves them. */
import { createStore } from 'zustand/vanilla'
import { askToLeave, type LesionsToSave } from '../../leaving/index.ts'
import { editLesion, emptyLesion } from '../measured/edit-lesion.ts'
import { followSaved } from '../saving/open-saved.ts'
import { saveLesions, saves, savesEnded } from '../saving/save-lesions.ts'
import { LeaveNotes } from './leave-notes.tsx'
import { savedWith, unsavedIn, type LeftCells, type Unsaved } from './unsaved-in.ts'

export function lesionsToSave(left: LeftCells): LesionsToSave {
  const refused = createStore((): readonly Unsaved[] => [])
  const noteRefused = () => refused.setState(unsavedIn(left), true)
  return {
    count: () => unsavedIn(left).length,
    saving: () => (saves.getState().running.size > 0 ? savesEnded().then(noteRefused) : undefined),
    save: () => save(left).then(noteRefused),
    discard: () => discard(left),
    notes: <LeaveNotes leaving={left} unsaved={refused} />,
  }
}

/** Undo can still bring the unsaved changes back while the series stays in its cell. */
function discard(left: LeftCells): void {
  for (const { cell, lesion: { id, saved } } of unsavedIn(left)) {
    // If another window has deleted the saved lesion, there is nothing to return to.
    const isKept = savedWith(cell).some((record) => record.id === saved?.record.id)
    if (saved && isKept) editLesion(cell, id, () => saved.drawing)
    else emptyLesion(cell, id)
    followSaved(cell)
  }
}

async function save(left: LeftCells): Promise<void> {
  const unsaved = unsavedIn(left)
  await Promise.all(left.cells.map((cell) => saveLesions(cell, unsaved.filter((each) => each.cell === cell).map(({ lesion }) => lesion.id))))
}

/** Calls `proceed` once none of these lesions can be lost any more. That may be at once, or after the user has answered. */
export const leaveLesions = (left: LeftCells, proceed: () => void): void => askToLeave({ left: 'lesions', lesions: lesionsToSave(left) }, proceed)

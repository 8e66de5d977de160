/** Lets the user save lesions, or discard them, when he is asked before he leaves them. */
import { createStore } from 'zustand/vanilla'
import { askToLeave, type LesionsToSave } from '../../leaving/index.ts'
import { editLesion, emptyLesion } from '../measured/edit-lesion.ts'
import { listsOnScreenOnly } from '../results/study-results.ts'
import { followSaved } from '../saving/open-saved.ts'
import { saveLesions, saves, savesEnded } from '../saving/save-lesions.ts'
import { LeaveNotes, type Outcome } from './leave-notes.tsx'
import { notStored, savedWith, unsavedIn, type LeftCells } from './unsaved-in.ts'

export function lesionsToSave(left: LeftCells): LesionsToSave {
  const outcome = createStore((): Outcome => ({ left: [] }))
  const noteLeft = () => outcome.setState({ left: unsavedIn(left) })
  return {
    count: () => unsavedIn(left).length + (left.isClosing ? listsOnScreenOnly().length : 0),
    saving: () => (saves.getState().running.size > 0 ? savesEnded().then(noteLeft) : undefined),
    save: () => save(left, (refused) => outcome.setState({ refused })).then(noteLeft),
    discard: () => discard(left),
    notes: <LeaveNotes leaving={left} outcome={outcome} />,
  }
}

/** Undo can still bring the unsaved changes back while the series stays in its cell. */
function discard(left: LeftCells): void {
  if (left.isClosing) for (const list of listsOnScreenOnly()) list.dropHeld()
  for (const { cell, lesion: { id, saved } } of unsavedIn(left)) {
    // If another window has deleted the saved lesion, there is nothing to return to.
    const isKept = savedWith(cell).some((record) => record.id === saved?.record.id)
    if (saved && isKept) editLesion(cell, id, () => saved.drawing)
    else emptyLesion(cell, id)
    followSaved(cell)
  }
}

/** Before the window closes the lesions need the file, so storing is switched on, as the question has said. */
async function save(left: LeftCells, refuse: (refused: Outcome['refused']) => void): Promise<void> {
  const unsaved = unsavedIn(left)
  refuse(undefined)
  for (const list of left.isClosing ? notStored(left) : []) {
    const reply = await list.setRemember(true)
    if (!reply.ok) refuse(reply.code === 'changed' ? 'write_failed' : reply.code)
  }
  await Promise.all(left.cells.map((cell) => saveLesions(cell, unsaved.filter((each) => each.cell === cell).map(({ lesion }) => lesion.id))))
}

/** Calls `proceed` once none of these lesions can be lost any more. That may be at once, or after the user has answered. */
export const leaveLesions = (left: LeftCells, proceed: () => void): void => askToLeave({ left: 'lesions', lesions: lesionsToSave(left) }, proceed)

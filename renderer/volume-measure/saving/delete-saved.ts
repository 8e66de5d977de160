/** Deleting and renaming saved lesions, in the file and in every cell that has them open. */
import type { VolumeResultRecord, VolumeStoreReply } from '#shared/volume-records.ts'
import { editLesion } from '../lesions/edit-lesion.ts'
import { cellLesions, measuredCells } from '../lesions/cell-lesions.ts'
import { changeLesion } from '../lesions/lesion-list.ts'
import { NOTHING_DRAWN, type Lesion } from '../lesions/lesion.ts'
import { resultsOfStudy } from '../results/study-results.ts'

type Open = { readonly viewportId: string; readonly lesion: Lesion }

const openIn = (isMeant: (record: VolumeResultRecord) => boolean): readonly Open[] =>
  measuredCells().flatMap(([viewportId, cell]) =>
    cell.getState().lesions.flatMap((lesion) => (lesion.saved && isMeant(lesion.saved.record) ? [{ viewportId, lesion }] : [])))

const relink = ({ viewportId, lesion }: Open, saved: Lesion['saved']) =>
  cellLesions(viewportId).setState((cell) => changeLesion(cell, lesion.id, (now) => ({ ...now, saved })))

/** What the user has changed since it was saved is not in the file: it stays, as a lesion not saved yet. */
function clear(open: Open): void {
  const { viewportId, lesion } = open
  if (lesion.saved?.drawing === lesion.drawing) editLesion(viewportId, lesion.id, () => NOTHING_DRAWN)
  relink(open, null)
}

/** Nothing goes from the screen before it is gone from the file. */
async function after(reply: Promise<VolumeStoreReply>, then: () => void): Promise<boolean> {
  const { ok } = await reply
  if (ok) then()
  return ok
}

export const deleteSaved = (study: string, id: string): Promise<boolean> =>
  after(resultsOfStudy(study).remove(id), () => openIn((record) => record.id === id).forEach(clear))

export function deleteAllSaved(study: string): Promise<boolean> {
  const ids = resultsOfStudy(study).state.getState().results.map(({ id }) => id)
  return after(resultsOfStudy(study).removeAll(), () => openIn(({ id }) => ids.includes(id)).forEach(clear))
}

export const renameSaved = (study: string, id: string, name: string): Promise<boolean> =>
  after(resultsOfStudy(study).rename(id, name), () => {
    const record = resultsOfStudy(study).state.getState().results.find((each) => each.id === id)
    for (const open of openIn((each) => each.id === id)) if (record) relink(open, { ...open.lesion.saved!, record })
  })

/** Deleting and renaming saved lesions, in the file and in every cell that has them open. */
import type { VolumeResultRecord, VolumeStoreReply } from '#shared/lesions/volume-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { emptyLesion } from '../lesions/edit-lesion.ts'
import { cellLesions, measuredCells, type MeasuredSeries } from '../lesions/cell-lesions.ts'
import { changeLesion } from '../lesions/lesion-list.ts'
import type { Lesion } from '../lesions/lesion.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { noteSaveErrors } from './save-lesions.ts'

type Open = { readonly viewportId: string; readonly lesion: Lesion }

const openIn = (isMeant: (record: VolumeResultRecord) => boolean): readonly Open[] =>
  measuredCells().flatMap(([viewportId, cell]) =>
    cell.getState().lesions.flatMap((lesion) => (lesion.saved && isMeant(lesion.saved.record) ? [{ viewportId, lesion }] : [])))

/** What the user has changed since it was saved is not in the file: it stays, as a lesion not saved yet. */
function clear({ viewportId, lesion }: Open): void {
  if (lesion.saved?.drawing === lesion.drawing) emptyLesion(viewportId, lesion.id)
  // Several cells may have had it open: what is drawn in them from now on is not one lesion.
  cellLesions(viewportId).setState((cell) => changeLesion(cell, lesion.id, (now) => ({ ...now, recordId: crypto.randomUUID(), saved: null })))
}

/** Nothing goes from the screen before it is gone from the file. */
async function after(reply: Promise<VolumeStoreReply>, then: () => void): Promise<void> {
  if ((await reply).ok) then()
}

export function deleteSaved({ studyInstanceUID, modality }: MeasuredSeries, { id, method }: VolumeResultRecord): Promise<void> {
  reportUsage({ type: 'volumeMeasured', step: 'result_deleted', method, modality })
  return after(resultsOfStudy(studyInstanceUID).remove(id), () => openIn((record) => record.id === id).forEach(clear))
}

export function deleteAllSaved({ studyInstanceUID, modality }: MeasuredSeries): Promise<void> {
  const study = resultsOfStudy(studyInstanceUID)
  const ids = study.state.getState().results.map(({ id }) => id)
  reportUsage({ type: 'volumeMeasured', step: 'delete_all', modality, lesions: ids.length })
  return after(study.removeAll(), () => openIn(({ id }) => ids.includes(id)).forEach(clear))
}

/** Answers whether it has the name. If it could not be written, that is told beside the lesion. */
export async function renameSaved({ studyInstanceUID, modality }: MeasuredSeries, { id, method }: VolumeResultRecord, name: string): Promise<boolean> {
  reportUsage({ type: 'volumeMeasured', step: 'rename', method, modality })
  const reply = await resultsOfStudy(studyInstanceUID).rename(id, name)
  const open = openIn((record) => record.id === id)
  // What else has been changed waits to be saved as before.
  const told = open.filter(({ lesion }) => !reply.ok || lesion.drawing === lesion.saved!.drawing)
  noteSaveErrors(told.map(({ lesion }) => lesion.id), reply.ok ? undefined : reply.code)
  return reply.ok
}

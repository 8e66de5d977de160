/** Deleting and renaming saved lesions, in the file and in every cell that has them open. */
import type { VolumeResultRecord, VolumeStoreReply } from '#shared/lesions/volume-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { emptyLesion } from '../measured/edit-lesion.ts'
import { changeLesion, type Lesion } from '../../lesions/index.ts'
import { allCells } from '../../session/index.ts'
import type { Cell } from '../../viewer/index.ts'
import type { MeasuredSeries } from '../measured/measured-cell.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { noteSaveErrors } from './save-lesions.ts'

type Open = { readonly cell: Cell; readonly lesion: Lesion }

/** In all cells of the window, whether they are on screen or not. */
const openOf = (isMeant: (record: VolumeResultRecord) => boolean): readonly Open[] =>
  allCells().flatMap((cell) =>
    cell.lesions.getState().lesions.flatMap((lesion) => (lesion.saved && isMeant(lesion.saved.record) ? [{ cell, lesion }] : [])))

/** What the user has changed since it was saved is not in the file: it stays, as a lesion not saved yet. */
function clear({ cell, lesion }: Open): void {
  if (lesion.saved?.drawing === lesion.drawing) emptyLesion(cell, lesion.id)
  // Several cells may have had it open: what is drawn in them from now on is not one lesion.
  cell.lesions.setState((list) => changeLesion(list, lesion.id, (now) => ({ ...now, recordId: crypto.randomUUID(), saved: null })))
}

/** Nothing goes from the screen before it is gone from the file. */
async function after(reply: Promise<VolumeStoreReply>, then: () => void): Promise<void> {
  if ((await reply).ok) then()
}

export function deleteSaved({ studyInstanceUID, modality }: MeasuredSeries, { id, method }: VolumeResultRecord): Promise<void> {
  reportUsage({ type: 'volumeMeasured', step: 'result_deleted', method, modality })
  return after(resultsOfStudy(studyInstanceUID).remove(id), () => openOf((record) => record.id === id).forEach(clear))
}

export function deleteAllSaved({ studyInstanceUID, modality }: MeasuredSeries): Promise<void> {
  const study = resultsOfStudy(studyInstanceUID)
  const ids = study.state.getState().results.map(({ id }) => id)
  reportUsage({ type: 'volumeMeasured', step: 'delete_all', modality, lesions: ids.length })
  return after(study.removeAll(), () => openOf(({ id }) => ids.includes(id)).forEach(clear))
}

/** Answers whether it has the name. If it could not be written, that is told beside the lesion. */
export async function renameSaved({ studyInstanceUID, modality }: MeasuredSeries, { id, method }: VolumeResultRecord, name: string): Promise<boolean> {
  reportUsage({ type: 'volumeMeasured', step: 'rename', method, modality })
  const reply = await resultsOfStudy(studyInstanceUID).rename(id, name)
  const open = openOf((record) => record.id === id)
  // What else has been changed waits to be saved as before.
  const told = open.filter(({ lesion }) => !reply.ok || lesion.drawing === lesion.saved!.drawing)
  noteSaveErrors(told.map(({ lesion }) => lesion.id), reply.ok ? undefined : reply.code)
  return reply.ok
}

/** Deletes and renames saved lesions, both in the study's file and in every cell in which they are open. */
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

/** Finds the open lesions of these records in all cells of the window, also in those that are not on screen. */
const openOf = (isMeant: (record: VolumeResultRecord) => boolean): readonly Open[] =>
  allCells().flatMap((cell) =>
    cell.lesions.getState().lesions.flatMap((lesion) => (lesion.saved && isMeant(lesion.saved.record) ? [{ cell, lesion }] : [])))

/** Closes a lesion after its record was deleted. Unsaved changes stay as a lesion of their own. */
function clear({ cell, lesion }: Open): void {
  if (lesion.saved?.drawing === lesion.drawing) emptyLesion(cell, lesion.id)
  // The lesion may be open in several cells. Each gets an id of its own, since from now on they are different lesions.
  cell.lesions.setState((list) => changeLesion(list, lesion.id, (now) => ({ ...now, recordId: crypto.randomUUID(), saved: null })))
}

/** Changes the screen only after the file has been changed. */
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

/** Answers whether the new name was saved. If not, the reason is shown beside the open lesion. */
export async function renameSaved({ studyInstanceUID, modality }: MeasuredSeries, { id, method }: VolumeResultRecord, name: string): Promise<boolean> {
  reportUsage({ type: 'volumeMeasured', step: 'rename', method, modality })
  const reply = await resultsOfStudy(studyInstanceUID).rename(id, name)
  const open = openOf((record) => record.id === id)
  // An error of an earlier save stays if the lesion has other unsaved changes.
  const told = open.filter(({ lesion }) => !reply.ok || lesion.drawing === lesion.saved!.drawing)
  // Only saving can be refused because the file has changed.
  noteSaveErrors(told.map(({ lesion }) => lesion.id), reply.ok || reply.code === 'changed' ? undefined : reply.code)
  return reply.ok
}

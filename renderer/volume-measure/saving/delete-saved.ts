/** Deletes and renames saved lesions, both in the study's file and in every cell in which they are open. */
import type { VolumeResultRecord, VolumeStoreReply } from '#shared/lesions/volume-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { cellView } from '../../imaging/index.ts'
import { changeLesion, NOTHING_DRAWN, type Lesion } from '../../lesions/index.ts'
import { allCells } from '../../session/index.ts'
import { recordOwnStep } from '../../tools/index.ts'
import type { Cell } from '../../viewer/index.ts'
import { leadToChange } from '../measured/lead-to-change.ts'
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
  const rest = lesion.saved?.drawing === lesion.drawing ? { drawing: NOTHING_DRAWN, wizard: null } : {}
  // The lesion may be open in several cells. Each gets an id of its own, since from now on they are different lesions.
  cell.lesions.setState((list) => changeLesion(list, lesion.id, (now) => ({ ...now, ...rest, recordId: crypto.randomUUID(), saved: null })))
}

type Reversal = Parameters<typeof recordOwnStep>[1]

/** Closes these lesions once they are deleted. Undo saves them again, and opens those that were open. */
async function closeDeleted(study: string, records: readonly VolumeResultRecord[], reply: Promise<VolumeStoreReply>): Promise<void> {
  // The screen changes only after the file.
  if (!(await reply).ok) return
  const close = (): Reversal => {
    const open = openOf(({ id }) => records.some((record) => record.id === id))
    open.forEach(clear)
    return () => {
      void resultsOfStudy(study).save(records)
      for (const { cell, lesion } of open) {
        // Another lesion may have been drawn and saved in its place since.
        cell.lesions.setState((list) => changeLesion(list, lesion.id, (now) => (now.saved ? now : lesion)))
        leadToChange(cell.viewportId, lesion.id, NOTHING_DRAWN, lesion.drawing)
      }
      return () => {
        for (const { id } of records) void resultsOfStudy(study).remove(id)
        return close()
      }
    }
  }
  const cells = allCells().filter(({ listed }) => listed.getState().study.key === study)
  recordOwnStep(cells.flatMap(({ viewportId }) => cellView(viewportId)?.imageIds() ?? []), close(), () => true)
}

export function deleteSaved({ studyInstanceUID, modality }: MeasuredSeries, record: VolumeResultRecord): Promise<void> {
  reportUsage({ type: 'volumeMeasured', step: 'result_deleted', method: record.method, modality })
  return closeDeleted(studyInstanceUID, [record], resultsOfStudy(studyInstanceUID).remove(record.id))
}

export function deleteAllSaved({ studyInstanceUID, modality }: MeasuredSeries): Promise<void> {
  const study = resultsOfStudy(studyInstanceUID)
  const { results } = study.state.getState()
  reportUsage({ type: 'volumeMeasured', step: 'delete_all', modality, lesions: results.length })
  return closeDeleted(studyInstanceUID, results, study.removeAll())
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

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
import type { ResultsList } from '../results/results-list.ts'
import { resultsOfStudy, savedOf } from '../results/study-results.ts'
import { noteSaveErrors } from './save-lesions.ts'

type Open = { readonly cell: Cell; readonly lesion: Lesion }

/** Finds the open lesions of these records in all cells of the window, also in those that are not on screen. */
const openOf = (isMeant: (record: VolumeResultRecord) => boolean): readonly Open[] =>
  allCells().flatMap((cell) =>
    cell.lesions.getState().lesions.flatMap((lesion) => (lesion.saved && isMeant(lesion.saved.record) ? [{ cell, lesion }] : [])))

type Closed = Open & {
  /** What is left in its place. */
  readonly closed: Lesion
}

const put = (cell: Cell, next: Lesion) => cell.lesions.setState((list) => changeLesion(list, next.id, () => next))

/** Closes a lesion after its record was deleted. Unsaved changes stay as a lesion of their own. */
function close({ cell, lesion }: Open): Closed {
  const rest = lesion.saved?.drawing === lesion.drawing ? { drawing: NOTHING_DRAWN, wizard: null } : {}
  // The lesion may be open in several cells. Each gets an id of its own, since from now on they are different lesions.
  const closed: Lesion = { ...lesion, ...rest, recordId: crypto.randomUUID(), saved: null }
  put(cell, closed)
  return { cell, lesion, closed }
}

/** Opens lesions again, except where the user has begun another one in their place. Of several in a cell, the one in the panel stays in view. */
function reopen(all: readonly Closed[]): void {
  const free = all.filter(({ cell, lesion, closed }) => {
    const now = cell.lesions.getState().lesions.find(({ id }) => id === lesion.id)
    return now && !now.saved && now.drawing === closed.drawing && now.wizard?.seed === closed.wizard?.seed
  })
  for (const { cell, lesion } of free) put(cell, lesion)
  const isInPanel = ({ cell, lesion }: Open) => cell.lesions.getState().activeId === lesion.id
  const toShow = new Map(free.toSorted((one, other) => Number(isInPanel(one)) - Number(isInPanel(other))).map((each) => [each.cell, each]))
  for (const { cell, lesion, closed } of toShow.values()) leadToChange(cell.viewportId, lesion.id, closed.drawing, lesion.drawing)
}

type Reversal = Parameters<typeof recordOwnStep>[1]

/** Deletes saved lesions of a study, as one step for undo, and closes them once the file is written. */
function deleteInStep(study: string, isMeant: (record: VolumeResultRecord) => boolean, write: (list: ResultsList) => Promise<VolumeStoreReply>): void {
  const list = resultsOfStudy(study)
  const cells = allCells().filter(({ listed }) => listed.getState().study.key === study)
  const images = cells.flatMap(({ viewportId }) => cellView(viewportId)?.imageIds() ?? [])
  const record = (takeBack: Reversal) => recordOwnStep(images, takeBack, () => true)
  const remove = (): Reversal => {
    const records = list.state.getState().results.filter(isMeant)
    const putBack = list.keep(records)
    let isTakenBack = false
    let closed: readonly Closed[] = []
    void write(list).then(({ ok }) => {
      if (ok && !isTakenBack) closed = openOf(({ id }) => records.some((each) => each.id === id)).map(close)
    })
    const takeBack = () => {
      isTakenBack = true
      // If the disk is full by now, the user can try again.
      void putBack().then(({ ok }) => ok || record(takeBack))
      reopen(closed)
      return remove
    }
    return takeBack
  }
  record(remove())
}

export function deleteSaved({ studyInstanceUID, modality }: MeasuredSeries, { id, method }: VolumeResultRecord): void {
  reportUsage({ type: 'volumeMeasured', step: 'result_deleted', method, modality })
  deleteInStep(studyInstanceUID, (record) => record.id === id, (list) => list.remove(id))
}

export function deleteAllSaved({ studyInstanceUID, modality }: MeasuredSeries): void {
  const ids = savedOf({ studyInstanceUID }).map(({ id }) => id)
  reportUsage({ type: 'volumeMeasured', step: 'delete_all', modality, lesions: ids.length })
  deleteInStep(studyInstanceUID, ({ id }) => ids.includes(id), async (list) => {
    // Redo leaves alone what was saved after the deletion had been taken back.
    if (list.state.getState().results.every(({ id }) => ids.includes(id))) return list.removeAll()
    const replies = await Promise.all(ids.map((id) => list.remove(id)))
    return replies.find(({ ok }) => !ok) ?? replies[0]!
  })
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

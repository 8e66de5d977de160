/** A saved lesion back on its images, to be measured on. It comes back as a whole or not at all. */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { reportUsage, type VolumeMeasureStep } from '../../analytics/index.ts'
import { cellLesions, type CellLesions } from '../lesions/cell-lesions.ts'
import { outlinedSlicesOf, sliceVolumeOf } from '../lesions/lesion-figures.ts'
import { activateLesion, addLesion, changeLesion, newLesionId } from '../lesions/lesion-list.ts'
import type { LesionDrawing } from '../lesions/lesion.ts'
import type { Stack } from '../lesions/stack.ts'
import { finishedWizard } from '../lesions/threshold-params.ts'
import { drawingOfSaved } from '../results/saved-drawing.ts'
import { saves } from './save-lesions.ts'
import { placeToOpen } from './saved-rows.ts'
import { isEmpty, volumeChangedSinceSaved } from './unsaved.ts'

function report({ method, abcLines = [], outlines }: VolumeResultRecord, { series }: CellLesions, step: Partial<VolumeMeasureStep>): void {
  const shared = { type: 'volumeMeasured', method, modality: series?.modality ?? null } as const
  const { reason } = step
  // Marks alone show nothing on the image.
  const outcome = reason ? 'failed' : method === 'abc' && abcLines.length === 0 ? 'partial' : 'ok'
  reportUsage({ ...shared, step: 'result_opened', ...step })
  if (method === 'abc' || outlines.length > 0) reportUsage({ ...shared, step: 'restore_result', outcome, ...(reason && { reason }) })
}

/** Whether slices between outlines were counted when it was saved; nothing where that makes no difference. */
function interpolatedWhenSaved(record: VolumeResultRecord, drawing: LesionDrawing, stack: Stack): boolean | undefined {
  const outlined = outlinedSlicesOf(drawing, stack)
  const [without, withThem] = [false, true].map((interpolates) => sliceVolumeOf(outlined, stack, interpolates)?.volumeCm3)
  if (without === withThem) return undefined
  return volumeChangedSinceSaved(record, without)
}

/**
 * False, and nothing is changed, while some of its images are not there. One that takes the place of the active lesion
 * does so without a question: ask before.
 */
export function openSaved(viewportId: string, record: VolumeResultRecord): boolean {
  const cell = cellLesions(viewportId)
  const before = cell.getState()
  const { method, color, outlines, spacingGrade, threshold } = record
  const place = placeToOpen(record, before)
  if (place.type === 'open') {
    cell.setState((now) => changeLesion(activateLesion(now, place.lesionId), place.lesionId, (lesion) => ({ ...lesion, method, kind: method })))
    return true
  }
  const drawing = drawingOfSaved(record, before.stack)
  if (!drawing) {
    report(record, before, { reason: 'series_not_loaded' })
    return false
  }
  // What undo knows of the lesion whose place it takes is not its own.
  const id = newLesionId(viewportId)
  const list = place.type === 'new'
    ? addLesion(before, id)
    : { ...changeLesion(before, place.lesionId, (lesion) => ({ ...lesion, id })), activeId: id }
  const isCt = before.series?.modality === 'CT'
  const wizard = method === 'auto' ? finishedWizard(threshold, drawing.regions.size, before.stack, isCt) : null
  const opened = changeLesion(list, id, (lesion) => ({ ...lesion, recordId: record.id, color, method, kind: method, drawing, wizard, saved: { record, drawing } }))
  const isAlone = opened.lesions.every((lesion) => lesion.id === id || isEmpty(lesion.drawing))
  const interpolates = (isAlone ? interpolatedWhenSaved(record, drawing, before.stack) : undefined) ?? before.interpolates
  cell.setState({ ...opened, interpolates })
  report(record, before, { spacingGrade, ...(outlines.length > 0 && { slices: outlines.length }) })
  return true
}

/**
 * What another cell or window has saved of a lesion shows wherever it is open. Where it has been drawn on since, it stays
 * as the user has it.
 */
export function followSaved(viewportId: string, results: readonly VolumeResultRecord[]): void {
  const cell = cellLesions(viewportId)
  const { lesions, stack } = cell.getState()
  for (const { id, drawing, saved } of lesions) {
    const record = results.find((each) => each.id === saved?.record.id)
    if (!saved || !record || saves.getState().running.has(id)) continue
    const isSame = record.createdAt === saved.record.createdAt
    if (isSame && record.name === saved.record.name) continue
    const now = isSame ? saved.drawing : drawingOfSaved(record, stack)
    if (!now) continue
    cell.setState((state) => changeLesion(state, id, (lesion) => ({ ...lesion, drawing: drawing === saved.drawing ? now : drawing, saved: { record, drawing: now } })))
  }
}

/** Opens a saved lesion, so that it can be measured again. */
import { isCt } from '#shared/images/modality.ts'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { reportUsage, type VolumeMeasureStep } from '../../analytics/index.ts'
import { activateLesion, addLesion, changeLesion, newLesionId, withSavedShown, type Lesion, type LesionDrawing } from '../../lesions/index.ts'
import { measuredIn, type Measured, type MeasuredCell } from '../measured/measured-cell.ts'
import { reportFailure } from '../measured/report-failure.ts'
import { finishedWizard } from '../measured/threshold-params.ts'
import { ownColor } from '../results/own-color.ts'
import { drawingOfSaved, interpolatedWhenSaved } from '../results/saved-drawing.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { isSameLesion } from './same-lesion.ts'
import { saves } from './save-lesions.ts'
import { wayToOpen } from './saved-rows.ts'
import { savedElsewhere } from './unsaved.ts'

function report({ method, abcLines = [], outlines }: VolumeResultRecord, { series }: Measured, step: Partial<VolumeMeasureStep>): void {
  const shared = { type: 'volumeMeasured', method, modality: series.modality } as const
  const { reason } = step
  // A lesion with marked slices but without diameters opens without anything to see on the image.
  const outcome = reason ? 'failed' : method === 'abc' && abcLines.length === 0 ? 'partial' : 'ok'
  reportUsage({ ...shared, step: 'result_opened', ...step })
  if (method === 'abc' || outlines.length > 0) reportUsage({ ...shared, step: 'restore_result', outcome, ...(reason && { reason }) })
}

/**
 * Opens the lesion. Answers false and changes nothing if one of its images is missing. It may replace the active
 * lesion, so unsaved changes must have been asked about before.
 */
export function openSaved(cell: MeasuredCell, record: VolumeResultRecord): boolean {
  const before = measuredIn(cell)
  const { method, outlines, spacingGrade } = record
  const way = wayToOpen(record, before)
  if (way.type === 'open') {
    cell.lesions.setState((now) => changeLesion(activateLesion(now, way.lesionId), way.lesionId, (lesion) => ({ ...lesion, method, kind: method })))
    return true
  }
  const drawing = drawingOfSaved(record, before.stack)
  if (!drawing) {
    report(record, before, { reason: 'series_not_loaded' })
    reportFailure(new Error('volume_restore_series_not_loaded'))
    return false
  }
  putInList(cell, record, drawing)
  report(record, before, { spacingGrade, ...(outlines.length > 0 && { slices: outlines.length }) })
  return true
}

/** What was measured with the semi-automatic method opens with its steps done. */
const stepsOf = ({ method }: VolumeResultRecord, { grownBy, regions }: LesionDrawing, { series }: Measured) =>
  method === 'auto' ? finishedWizard(grownBy, regions.size, isCt(series.modality)) : null

/** Makes the lesion the active one of the cell. Answers its id there. */
export function putInList(cell: MeasuredCell, record: VolumeResultRecord, drawing: LesionDrawing): string {
  const before = measuredIn(cell)
  const { method, color } = record
  const way = wayToOpen(record, before)
  // With a new id, undo cannot bring back the drawing of the lesion that was replaced.
  const id = newLesionId(cell.viewportId)
  const now = cell.lesions.getState()
  const list = way.type === 'new'
    ? addLesion(now, id)
    : { ...changeLesion(now, way.lesionId, (lesion) => ({ ...lesion, id })), activeId: id }
  const opened = { recordId: record.id, color, method, kind: method, drawing, wizard: stepsOf(record, drawing, before), saved: { record, drawing }, former: undefined }
  cell.lesions.setState(changeLesion(list, id, (lesion) =>
    ({ ...lesion, ...opened, interpolates: interpolatedWhenSaved(record, drawing, before.stack) ?? true })))
  return id
}

/** What changes of a lesion once its drawing shows another one than it was saved with, or shows that again. */
function parted({ id: lesionId, drawing, saved, former }: Lesion, cell: Measured, results: readonly VolumeResultRecord[]): Partial<Lesion> | undefined {
  const { lesions, stack } = cell
  if (saved) return isSameLesion(drawing, saved.drawing, stack) ? undefined : { recordId: crypto.randomUUID(), color: ownColor(lesionId), saved: null, former: saved }
  // The saved lesion may have been deleted since, or opened beside this one.
  const isFree = former && results.some(({ id }) => id === former.record.id) && lesions.every((other) => other.saved?.record.id !== former.record.id)
  return isFree && isSameLesion(drawing, former.drawing, stack) ? { recordId: former.record.id, color: former.record.color, saved: former, former: undefined } : undefined
}

/**
 * Updates open lesions after another cell or window has saved them. Those that the user has changed here stay as they
 * are until he has chosen a version.
 */
export function followSaved(cell: MeasuredCell): void {
  const measured = measuredIn(cell)
  const { lesions, series, stack } = measured
  const { results, separated } = resultsOfStudy(series.studyInstanceUID).state.getState()
  const change = (id: string, to: Partial<Lesion>) => cell.lesions.setState((state) => changeLesion(state, id, (lesion) => ({ ...lesion, ...to })))
  for (const lesion of lesions) {
    const { id, drawing, interpolates, saved } = lesion
    if (saves.getState().running.has(id)) continue
    const apart = parted(lesion, measured, results)
    if (apart) change(id, apart)
    // Whoever has deleted the drawing wants to see it go.
    if (apart?.former) cell.lesions.setState(({ shownSaved }) => ({ shownSaved: withSavedShown(shownSaved, apart.former!.record.id, false) }))
    if (!saved || apart) continue
    const own = separated.get(saved.record.id)
    if (own?.createdAt === saved.record.createdAt) {
      change(id, { recordId: own.id, color: own.color, saved: { ...saved, record: own } })
      continue
    }
    const record = results.find((each) => each.id === saved.record.id)
    if (!record || savedElsewhere({ drawing, saved }, results)) continue
    if (record.createdAt === saved.record.createdAt) {
      if (record.name !== saved.record.name) change(id, { saved: { ...saved, record } })
      continue
    }
    const stored = drawingOfSaved(record, stack)
    if (!stored) continue
    const now = { ...stored, follows: record.createdAt }
    const shown = drawing === saved.drawing && { drawing: now, wizard: stepsOf(record, now, measured) ?? lesion.wizard }
    change(id, { interpolates: interpolatedWhenSaved(record, now, stack) ?? interpolates, saved: { record, drawing: now }, ...shown })
  }
}

/** Converts an unsaved lesion to a record that can be stored, and back. */
import type { StoredOutline, VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { quickOutlinesOf } from '../../../workers/lesions/drawing/stored-outlines.ts'
import { changeLesion, methodOf, NOTHING_DRAWN, type Lesion } from '../../lesions/index.ts'
import { measuredIn, type Measured, type MeasuredCell } from '../measured/measured-cell.ts'
import { gradeForSpacingMm } from '../measured/spacing-analysis.ts'
import { thresholdParamsOf } from '../measured/threshold-params.ts'
import { ownColor } from '../results/own-color.ts'
import { drawingOfSaved, isSameDrawing, savedGrowth, savedLines } from '../results/saved-drawing.ts'
import { namesImages } from '../results/saved-images.ts'
import { putInList } from '../saving/open-saved.ts'
import { wayToOpen } from '../saving/saved-rows.ts'
import { volumeOf } from '../saving/unsaved.ts'

/**
 * The copy has the id under which the lesion would be saved, and the date of the saved version that the user has changed, if
 * there is one. What only a finished measurement has is left out. Answers undefined if there is nothing on any image yet.
 */
export function rescueCopyOf(lesion: Lesion, cell: Measured): VolumeResultRecord | undefined {
  const { recordId, n, color, drawing, wizard, saved } = lesion
  const { stack, series } = cell
  const method = methodOf(lesion)
  const outlines: readonly StoredOutline[] = quickOutlinesOf(drawing.regions)
  const threshold = method === 'auto' && wizard ? thresholdParamsOf(drawing.grownBy ?? wizard, stack) : undefined
  const spacingMm = stack.spacingMm ?? 0
  const copy: VolumeResultRecord = {
    id: recordId,
    name: saved?.record.name ?? String(n),
    color,
    method,
    createdAt: saved?.record.createdAt ?? '',
    volumeCm3: volumeOf(lesion, stack) ?? 0,
    seriesInstanceUID: series.seriesInstanceUID,
    seriesDescription: '',
    spacingMm,
    spacingGrade: gradeForSpacingMm(spacingMm),
    uncertainty: null,
    diameters: null,
    signal: null,
    voxelCount: 0,
    ...(method === 'abc' ? savedLines(drawing) : { outlines, ...savedGrowth(drawing) }),
    ...(threshold && { threshold }),
  }
  return namesImages(copy) ? copy : undefined
}

/** Whether everything in the copy has been saved. */
export const isCopyOfSaved = (copy: VolumeResultRecord, stored: readonly VolumeResultRecord[], { stack }: Measured): boolean =>
  stored.some((record) => record.id === copy.id && isSameDrawing(record, copy, stack))

/**
 * Puts the lesion back into the cell, unsaved as it was. `stored` are the saved lesions of the study. Answers false and changes
 * nothing if there is no room for the lesion, or if the saved one has been opened since.
 */
export function bringBack(cell: MeasuredCell, copy: VolumeResultRecord, stored: readonly VolumeResultRecord[]): boolean {
  const measured = measuredIn(cell)
  const drawing = drawingOfSaved(copy, measured.stack)
  const { type } = wayToOpen(copy, measured)
  if (!drawing || type === 'open' || type === 'active') return false
  const record = stored.find((each) => each.id === copy.id)
  /** The saved lesion has been changed elsewhere since. Each version has slices that the other one lacks. */
  const isApart = record !== undefined && record.createdAt !== copy.createdAt
  const id = putInList(cell, isApart ? { ...copy, id: crypto.randomUUID() } : copy, drawing)
  // Where the disk is slow, the user is measuring another lesion by now.
  if (type === 'new') cell.lesions.setState({ activeId: measured.activeId })
  const change = (to: Partial<Lesion>) => cell.lesions.setState((now) => changeLesion(now, id, (lesion) => ({ ...lesion, ...to })))
  if (!record) {
    change({ saved: null })
    // A lesion that was never saved has its number for a name, and keeps it if no other has it.
    const n = Number(copy.name)
    if (n > 0 && measured.lesions.every((lesion) => lesion.n !== n)) {
      change({ n })
      cell.lesions.setState({ nextN: Math.max(measured.nextN, n + 1) })
    }
  } else if (isApart) change({ saved: null, color: ownColor(id) })
  else change({ saved: { record, drawing: drawingOfSaved(record, measured.stack) ?? NOTHING_DRAWN } })
  return true
}

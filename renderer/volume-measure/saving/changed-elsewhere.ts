/**
 * A lesion can be open in several windows and cells. If it was saved elsewhere while the user changed it here, he decides
 * which version stays, since each has slices that the other one lacks.
 */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { changeLesion, type Lesion } from '../../lesions/index.ts'
import { editLesion } from '../measured/edit-lesion.ts'
import { measuredIn, type MeasuredCell } from '../measured/measured-cell.ts'
import { ownColor } from '../results/own-color.ts'
import { drawingOfSaved, interpolatedWhenSaved } from '../results/saved-drawing.ts'
import { savedOf } from '../results/study-results.ts'
import { saveLesions } from './save-lesions.ts'
import { savedElsewhere } from './unsaved.ts'

export type KeptVersion = 'own' | 'other' | 'both'

/**
 * Makes the version that was saved elsewhere the one that the user's changes are compared with. If his own version is kept, it
 * then replaces the other one. Otherwise undo can bring it back, and he is asked again before it replaces anything.
 */
function accept(cell: MeasuredCell, lesionId: string, record: VolumeResultRecord, kept: 'own' | 'other'): void {
  const { stack } = measuredIn(cell)
  cell.lesions.setState((now) => changeLesion(now, lesionId, (lesion) => {
    const drawing = drawingOfSaved(record, stack) ?? lesion.saved?.drawing ?? lesion.drawing
    const counted = kept === 'own' ? undefined : interpolatedWhenSaved(record, drawing, stack)
    const follows = kept === 'own' ? lesion.drawing.follows : record.createdAt
    return { ...lesion, interpolates: counted ?? lesion.interpolates, saved: { record, drawing: { ...drawing, follows } } }
  }))
}

/** Makes the user's version a lesion of its own, which gets a name and a colour that no other has. */
function separate(cell: MeasuredCell, lesionId: string): void {
  const color = ownColor(lesionId)
  cell.lesions.setState((now) => changeLesion(now, lesionId, (lesion) => ({ ...lesion, recordId: crypto.randomUUID(), color, saved: null })))
}

export async function keepVersion(cell: MeasuredCell, lesion: Lesion, kept: KeptVersion): Promise<void> {
  const record = savedElsewhere(lesion, savedOf(measuredIn(cell).series))
  if (!record) return
  if (kept === 'both') separate(cell, lesion.id)
  else accept(cell, lesion.id, record, kept)
  if (kept !== 'other') return saveLesions(cell, [lesion.id])
  // One step of undo brings the user's version back.
  const now = cell.lesions.getState().lesions.find(({ id }) => id === lesion.id)
  editLesion(cell, lesion.id, (drawing) => now?.saved?.drawing ?? drawing)
}

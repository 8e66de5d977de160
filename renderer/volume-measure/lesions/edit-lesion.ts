/** Whatever is done to the drawing of a lesion is one step of the user's undo. */
import type { Region } from '../../../workers/lesions/region.ts'
import { cellView } from '../../imaging/index.ts'
import { recordOwnStep } from '../../tools/index.ts'
import { cellLesions } from './cell-lesions.ts'
import { changeLesion } from './lesion-list.ts'
import { NOTHING_DRAWN, type ImageUid, type LesionDrawing } from './lesion.ts'

type Reversal = Parameters<typeof recordOwnStep>[1]
type Edit = (drawing: LesionDrawing) => LesionDrawing

/** Nothing once the lesion is gone. */
export const drawingOf = (viewportId: string, lesionId: string): LesionDrawing | undefined =>
  cellLesions(viewportId).getState().lesions.find(({ id }) => id === lesionId)?.drawing

function show(viewportId: string, lesionId: string, edit: Edit): void {
  cellLesions(viewportId).setState((cell) => changeLesion(cell, lesionId, (lesion) => {
    const drawing = edit(lesion.drawing)
    return drawing === lesion.drawing ? lesion : { ...lesion, drawing }
  }))
}

/** For what the user sees while it goes on: all of it is one step, recorded at its end. */
export function beginLesionEdit(viewportId: string, lesionId: string) {
  const before = drawingOf(viewportId, lesionId)
  return {
    show: (edit: Edit) => show(viewportId, lesionId, edit),
    cancel: () => show(viewportId, lesionId, (drawing) => before ?? drawing),
    finish() {
      if (!before || drawingOf(viewportId, lesionId) === before) return
      const backTo = (drawing: LesionDrawing): Reversal => () => {
        const now = drawingOf(viewportId, lesionId) ?? drawing
        show(viewportId, lesionId, () => drawing)
        return backTo(now)
      }
      recordOwnStep(cellView(viewportId)?.imageIds() ?? [], backTo(before), () => drawingOf(viewportId, lesionId) !== undefined)
    },
  }
}

export function editLesion(viewportId: string, lesionId: string, edit: Edit): void {
  const { show: change, finish } = beginLesionEdit(viewportId, lesionId)
  change(edit)
  finish()
}

/** The semi-automatic method begins anew with it. Undo brings back what was drawn. */
export function emptyLesion(viewportId: string, lesionId: string): void {
  editLesion(viewportId, lesionId, () => NOTHING_DRAWN)
  cellLesions(viewportId).setState((cell) => changeLesion(cell, lesionId, (lesion) => ({ ...lesion, wizard: null })))
}

/** The same drawing where nothing changes. */
export function withRegion(drawing: LesionDrawing, image: ImageUid, region: Region | undefined): LesionDrawing {
  if (drawing.regions.get(image) === region) return drawing
  const regions = new Map(drawing.regions)
  if (region) regions.set(image, region)
  else regions.delete(image)
  return { ...drawing, regions }
}

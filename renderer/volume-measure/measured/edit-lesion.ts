/** Changes the drawing of a lesion. Each change is one step of undo. */
import type { Region } from '../../../workers/lesions/region.ts'
import { cellView } from '../../imaging/index.ts'
import { recordOwnStep } from '../../tools/index.ts'
import { changeLesion, isEmpty, methodOf, NOTHING_DRAWN, type ImageUid, type Lesion, type LesionDrawing } from '../../lesions/index.ts'
import { leadToChange } from './lead-to-change.ts'
import type { MeasuredCell } from './measured-cell.ts'

type Reversal = Parameters<typeof recordOwnStep>[1]
type Edit = (drawing: LesionDrawing) => LesionDrawing
type EditedCell = Pick<MeasuredCell, 'viewportId' | 'lesions' | 'tools'>

const lesionIn = (cell: EditedCell, lesionId: string) => cell.lesions.getState().lesions.find(({ id }) => id === lesionId)

/** What is drawn of a lesion. Answers undefined if the lesion no longer exists. */
export const drawingOf = (cell: EditedCell, lesionId: string): LesionDrawing | undefined => lesionIn(cell, lesionId)?.drawing

/**
 * Once the panel is closed, undo goes no further back than to the last save. Whoever means a length presses the key once too often, and
 * "Save" on leaving would then replace the saved lesion with what is left of it.
 */
function canTakeBack(cell: EditedCell, lesionId: string, savedThen: LesionDrawing | undefined): boolean {
  const lesion = lesionIn(cell, lesionId)
  return lesion !== undefined && (cell.tools.isLent() || lesion.saved?.drawing === savedThen)
}

/** The steps of the semi-automatic method as they belong to a drawing: they tell how it has grown, or how it is going to. */
const stepsOf = ({ grownBy }: LesionDrawing, { wizard }: Lesion): Lesion['wizard'] =>
  wizard && { ...wizard, busy: null, loading: null, ...(grownBy && { ...grownBy, step: 5 }) }

/**
 * Undo may bring back what was drawn by another method, whose tools the panel shows then, or what has grown by other settings. `then` is the
 * lesion as it was at that time.
 */
function show(cell: EditedCell, lesionId: string, edit: Edit, then?: Lesion): void {
  cell.lesions.setState((now) => changeLesion(now, lesionId, (lesion) => {
    const drawing = edit(lesion.drawing)
    if (drawing === lesion.drawing) return lesion
    const kind = isEmpty(drawing) ? lesion.kind : methodOf({ drawing, kind: lesion.kind })
    const wizard = drawing.grownBy === lesion.drawing.grownBy ? lesion.wizard : stepsOf(drawing, then ?? lesion)
    return { ...lesion, drawing, isHidden: false, kind, method: lesion.method && kind, wizard }
  }))
}

/** Takes away what the semi-automatic method says of the last correction. Call when that is no longer the last change. */
export function forgetNote(cell: EditedCell, lesionId: string): void {
  cell.lesions.setState((now) => changeLesion(now, lesionId, (lesion) =>
    (lesion.wizard?.note ? { ...lesion, wizard: { ...lesion.wizard, note: null } } : lesion)))
}

/**
 * Begins a change that the user sees while he makes it, such as a stroke of the brush. The whole change is one step of
 * undo, which is recorded when it is finished.
 */
export function beginLesionEdit(cell: EditedCell, lesionId: string) {
  const before = lesionIn(cell, lesionId)
  return {
    show: (edit: Edit) => show(cell, lesionId, edit),
    cancel: () => show(cell, lesionId, (drawing) => before?.drawing ?? drawing),
    finish() {
      if (!before || drawingOf(cell, lesionId) === before.drawing) return
      const backTo = (then: Lesion): Reversal => () => {
        const now = lesionIn(cell, lesionId) ?? then
        show(cell, lesionId, () => then.drawing, then)
        forgetNote(cell, lesionId)
        leadToChange(cell.viewportId, lesionId, now.drawing, then.drawing)
        return backTo(now)
      }
      const savedThen = lesionIn(cell, lesionId)?.saved?.drawing
      recordOwnStep(cellView(cell.viewportId)?.imageIds() ?? [], backTo(before), () => canTakeBack(cell, lesionId, savedThen))
    },
  }
}

export function editLesion(cell: EditedCell, lesionId: string, edit: Edit): void {
  const { show: change, finish } = beginLesionEdit(cell, lesionId)
  change(edit)
  finish()
}

/** Deletes everything that is drawn of a lesion and resets the semi-automatic method. Undo brings back both. */
export function emptyLesion(cell: EditedCell, lesionId: string): void {
  editLesion(cell, lesionId, ({ follows }) => (follows ? { ...NOTHING_DRAWN, follows } : NOTHING_DRAWN))
  cell.lesions.setState((now) => changeLesion(now, lesionId, (lesion) => ({ ...lesion, wizard: null })))
}

/** The drawing with another region on one image. If that changes nothing, it answers the drawing that it was given. */
export function withRegion(drawing: LesionDrawing, image: ImageUid, region: Region | undefined): LesionDrawing {
  if (drawing.regions.get(image) === region) return drawing
  const regions = new Map(drawing.regions)
  if (region) regions.set(image, region)
  else regions.delete(image)
  // Whoever has rubbed out everything begins anew.
  return { ...drawing, regions, ...(regions.size === 0 && { grownOn: undefined }) }
}

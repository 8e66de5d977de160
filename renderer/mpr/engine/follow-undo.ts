import type { Vector3 } from '#shared/geometry/vectors.ts'
import { isOnPicture, sliceOfDrawing, type Annotation } from '../../imaging/index.ts'
import { followDrawings } from '../../tools/index.ts'
import { PLANES } from '../planes/mpr-cameras.ts'
import { setMprCrosshairWorldCenter } from './crosshairs.ts'
import { MPR_VIEWPORT_IDS } from './mpr-view.ts'

/** Moves a plane to where undo has changed something. Otherwise a drawing would go that the user does not see. */
function leadToChange(drawings: readonly Annotation[]): void {
  if (drawings.some((drawing) => PLANES.some((plane) => isOnPicture(drawing, MPR_VIEWPORT_IDS[plane])))) return
  for (const drawing of drawings) {
    const point = drawing.data.handles?.points?.[0] as Vector3 | undefined
    const plane = PLANES.find((each) => sliceOfDrawing(MPR_VIEWPORT_IDS[each], drawing) !== undefined)
    if (plane && point) return setMprCrosshairWorldCenter(point, [plane])
  }
}

/** Does so until the answered function is called. */
export const followUndo = (): (() => void) => followDrawings({ onReversed: leadToChange })

import { dot, type Vector3 } from '#shared/geometry/vectors.ts'
import { isOnShownSlice, type Annotation } from '../../imaging/index.ts'
import { followDrawings } from '../../tools/index.ts'
import { PLANES } from '../planes/mpr-cameras.ts'
import { setMprCrosshairWorldCenter } from './crosshairs.ts'
import { MPR_VIEWPORT_IDS, mprView } from './mpr-view.ts'

/** Planes are turned by more than this, as a cosine. */
const PARALLEL = 0.9999

/** Moves a plane to where undo has changed something. Otherwise a drawing would go that the user does not see. */
function leadToChange(drawings: readonly Annotation[]): void {
  const { view } = mprView.getState()
  if (!view || drawings.some((drawing) => PLANES.some((plane) => isOnShownSlice(MPR_VIEWPORT_IDS[plane], drawing)))) return
  for (const { metadata, data } of drawings) {
    const [point, normal] = [data.handles?.points?.[0], metadata?.viewPlaneNormal] as [Vector3 | undefined, Vector3 | undefined]
    const plane = normal && PLANES.find((each) => Math.abs(dot(view.cameras[each].normal, normal)) > PARALLEL)
    if (plane && point) return setMprCrosshairWorldCenter(point, [plane])
  }
}

/** Does so until the answered function is called. */
export const followUndo = (): (() => void) => followDrawings({ onReversed: leadToChange })

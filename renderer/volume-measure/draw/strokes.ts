/** Adds to an outline or takes from it, with the pen or the brush. */
import type { Point2 } from '#shared/lesions/volume-records.ts'
import { withPolygon, withStroke } from '../../../workers/lesions/drawing/draw.ts'
import type { Change } from '../../../workers/lesions/drawing/spans.ts'
import { beginLesionEdit, editLesion, withRegion } from '../measured/edit-lesion.ts'
import type { LesionDrawing } from '../../lesions/index.ts'
import { stackIn } from '../measured/measured-cell.ts'
import { withGhosts } from './ghosts.ts'
import { openPath } from './lesion-shapes.ts'
import type { Place } from './place.ts'
import type { Target, Work } from './work.ts'

export const ADDS = 'rgb(34, 197, 94)'
export const TAKES = 'rgb(239, 68, 68)'

/** The brush skips places that are closer to the last one than this share of its diameter. Nobody would see a difference. */
const CLOSE = 1 / 8

/** The area inside the line is added or taken. An open line is closed by a straight line. */
export function penStroke({ cell, lesionId, color }: Target, { uid, image, at: start }: Place): Work {
  const points: Point2[] = [start]
  return {
    uid,
    move: (places) => void points.push(...places.filter((place) => place.uid === uid).map(({ at }) => at)),
    release(change) {
      editLesion(cell, lesionId, (drawing) => withRegion(drawing, uid, withPolygon(drawing.regions.get(uid), points, change, image)))
      return true
    },
    undo: () => false,
    draft(change) {
      const stroke = change === 'take' ? TAKES : color
      return [{ path: openPath(points), paint: { fill: stroke, 'fill-opacity': 0.1, stroke, 'stroke-width': 1.5 } }]
    },
  }
}

/**
 * Changes the outline while it moves. The user may scroll meanwhile and paint on other slices in one stroke. On a ghost it changes
 * that, since a dab in its place would be all that is left of the lesion there.
 */
export function brushStroke({ cell, lesionId }: Target, first: Place, diameterMm: number, change: Change, isOnGhost: boolean): Work {
  const edit = beginLesionEdit(cell, lesionId)
  let last = first
  const paint = (drawing: LesionDrawing, place: Place, how: Change) => {
    const { uid, at, image: { pixelSpacing, ...image } } = place
    const from = last.uid === uid ? last.at : at
    last = place
    // The size of the brush on an image without pixel spacing is unknown.
    if (!pixelSpacing) return drawing
    return withRegion(drawing, uid, withStroke(drawing.regions.get(uid), { from, to: at, diameterMm }, how, { ...image, pixelSpacing }))
  }
  const isClose = ({ at: [x, y], image: { pixelSpacing: [down, across] = [1, 1] } }: Place) =>
    Math.hypot((x - last.at[0]) * across, (y - last.at[1]) * down) < diameterMm * CLOSE
  edit.show((drawing) => paint(isOnGhost ? withGhosts(drawing, stackIn(cell), first.uid) : drawing, first, change))
  return {
    uid: first.uid,
    move: (places, how) => edit.show((drawing) =>
      places.reduce((painted, place, index) => (index < places.length - 1 && isClose(place) ? painted : paint(painted, place, how)), drawing)),
    release() {
      edit.finish()
      return true
    },
    undo() {
      edit.cancel()
      return false
    },
  }
}

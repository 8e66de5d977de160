/** Adds to an outline or takes from it, with the pen or the brush. */
import type { Point2 } from '#shared/lesions/volume-records.ts'
import { withPolygon, withStroke } from '../../../workers/lesions/drawing/draw.ts'
import type { Change } from '../../../workers/lesions/drawing/spans.ts'
import type { Region } from '../../../workers/lesions/region.ts'
import { beginLesionEdit, editLesion, withRegion } from '../measured/edit-lesion.ts'
import type { ImageUid, LesionDrawing } from '../../lesions/index.ts'
import { stackIn } from '../measured/measured-cell.ts'
import { ghostOn } from './ghosts.ts'
import { openPath } from './lesion-shapes.ts'
import type { Place } from './place.ts'
import type { Target, Work } from './work.ts'

export const ADDS = 'rgb(34, 197, 94)'
export const TAKES = 'rgb(239, 68, 68)'

/** The brush skips places that are closer to the last one than this share of its diameter. Nobody would see a difference. */
const CLOSE = 1 / 8

/**
 * Changes the outline on an image. If the brush adds to a ghost in its place, that becomes the outline, since a dab would otherwise be
 * all that is left of the lesion there.
 */
function reshape(drawing: LesionDrawing, uid: ImageUid, ghost: Region | undefined, change: (region?: Region) => Region | undefined): LesionDrawing {
  const before = drawing.regions.get(uid) ?? ghost
  const after = change(before)
  if (after === before) return drawing
  return withRegion(drawing, uid, after)
}

/** Answers what finds the ghosts of the lesion as it is now. */
function ghostsOf({ cell, lesionId }: Target): (uid: ImageUid) => Region | undefined {
  const lesion = cell.lesions.getState().lesions.find(({ id }) => id === lesionId)
  return (uid) => lesion && ghostOn(lesion, stackIn(cell), uid)
}

/**
 * The area inside the line is added or taken. An open line is closed by a straight line. What is added takes the place of a ghost,
 * since it is the lesion as the user sees it. From a ghost, nothing can be taken.
 */
export function penStroke(target: Target, { uid, image, at: start }: Place): Work {
  const { cell, lesionId, color } = target
  const points: Point2[] = [start]
  return {
    uid,
    move: (places) => void points.push(...places.filter((place) => place.uid === uid).map(({ at }) => at)),
    release(change) {
      editLesion(cell, lesionId, (drawing) => withRegion(drawing, uid, withPolygon(drawing.regions.get(uid), points, change, image)))
      return true
    },
    undo: () => false,
    draft: () => [{ path: openPath(points), paint: { fill: color, 'fill-opacity': 0.1, stroke: color, 'stroke-width': 1.5 } }],
  }
}

/** Changes the outline while it moves. The user may scroll with the keys meanwhile and paint on other slices in one stroke. */
export function brushStroke(target: Target, first: Place, diameterMm: number, change: Change): Work {
  const edit = beginLesionEdit(target.cell, target.lesionId)
  const ghostOnImage = ghostsOf(target)
  const changed = new Set<ImageUid>()
  let last = first
  const paint = (drawing: LesionDrawing, place: Place, how: Change) => {
    const { uid, at, image: { pixelSpacing, ...image } } = place
    const from = last.uid === uid ? last.at : at
    last = place
    // The size of the brush on an image without pixel spacing is unknown.
    if (!pixelSpacing) return drawing
    return reshape(drawing, uid, how === 'take' || changed.has(uid) ? undefined : ghostOnImage(uid), (region) => {
      const after = withStroke(region, { from, to: at, diameterMm }, how, { ...image, pixelSpacing })
      if (after !== region) changed.add(uid)
      return after
    })
  }
  const isClose = ({ at: [x, y], image: { pixelSpacing: [down, across] = [1, 1] } }: Place) =>
    Math.hypot((x - last.at[0]) * across, (y - last.at[1]) * down) < diameterMm * CLOSE
  edit.show((drawing) => paint(drawing, first, change))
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

/** What the hand does between pressing the left button and letting it go. */
import type { Point2 } from '#shared/volume-records.ts'
import { withPolygon, withStroke } from '../../../workers/lesions/drawing/draw.ts'
import type { Change } from '../../../workers/lesions/drawing/spans.ts'
import { beginLesionEdit, editLesion, withRegion } from '../lesions/edit-lesion.ts'
import type { Line } from '../lesions/lesion.ts'
import { openPath, type Shape } from './lesion-shapes.ts'
import type { Place } from './place.ts'

export type Gesture = {
  /** `place` is on whichever image is on screen by now. */
  move(place: Place, change: Change): void
  /** Let go, or torn away from the user: either way, what he has done counts. */
  finish(change: Change): void
  /** What is not part of the drawing yet. */
  draft?(change: Change): readonly Shape[]
  readonly uid: string
}

type Target = { readonly viewportId: string; readonly lesionId: string; readonly color: string }

export const TAKES = 'rgb(239, 68, 68)'

/** A closed line around what is added or taken. */
export function penGesture({ viewportId, lesionId, color }: Target, { uid, image, at: start }: Place): Gesture {
  const points: Point2[] = [start]
  return {
    uid,
    move(place) {
      if (place.uid === uid) points.push(place.at)
    },
    finish(change) {
      editLesion(viewportId, lesionId, (drawing) => withRegion(drawing, uid, withPolygon(drawing.regions.get(uid), points, change, image)))
    },
    draft(change) {
      const stroke = change === 'take' ? TAKES : color
      return [{ path: openPath(points), look: { fill: stroke, 'fill-opacity': 0.1, stroke, 'stroke-width': 1.5 } }]
    },
  }
}

/** Paints while it moves, also on from slice to slice. */
export function brushGesture({ viewportId, lesionId }: Target, first: Place, diameterMm: number, change: Change): Gesture {
  const edit = beginLesionEdit(viewportId, lesionId)
  let last = first
  const paint = (place: Place, how: Change) => {
    const { uid, at, image: { pixelSpacing, ...image } } = place
    const from = last.uid === uid ? last.at : at
    last = place
    // How large the brush is on it, nobody knows.
    if (!pixelSpacing) return
    edit.show((drawing) => withRegion(drawing, uid, withStroke(drawing.regions.get(uid), { from, to: at, diameterMm }, how, { ...image, pixelSpacing })))
  }
  paint(first, change)
  return { uid: first.uid, move: paint, finish: edit.finish }
}

/** Takes one end of a line elsewhere. */
export function lineEndGesture({ viewportId, lesionId }: Target, axis: 'a' | 'b', end: 'from' | 'to', { uid }: Place): Gesture {
  const edit = beginLesionEdit(viewportId, lesionId)
  return {
    uid,
    move(place) {
      if (place.uid !== uid) return
      edit.show((drawing) => {
        const line = drawing.lines[axis]
        return line ? { ...drawing, lines: { ...drawing.lines, [axis]: { ...line, [end]: place.at } satisfies Line } } : drawing
      })
    },
    finish: edit.finish,
  }
}

/** What the hand does between pressing the left button and letting it go. */
import type { Point2 } from '#shared/volume-records.ts'
import { withPolygon, withStroke } from '../../../workers/lesions/drawing/draw.ts'
import type { Change } from '../../../workers/lesions/drawing/spans.ts'
import { beginLesionEdit, editLesion, withRegion } from '../lesions/edit-lesion.ts'
import type { LesionDrawing, Line } from '../lesions/lesion.ts'
import { openPath, type Shape } from './lesion-shapes.ts'
import type { Place } from './place.ts'

export type Gesture = {
  /** Where the hand has been since, on whichever image is on screen by now. */
  move(places: readonly Place[], change: Change): void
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
    move(places) {
      points.push(...places.filter((place) => place.uid === uid).map(({ at }) => at))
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

/** Between two places closer than this share of its size, a brush paints nothing that the eye would miss. */
const CLOSE = 1 / 8

/** Paints while it moves, also on from slice to slice. */
export function brushGesture({ viewportId, lesionId }: Target, first: Place, diameterMm: number, change: Change): Gesture {
  const edit = beginLesionEdit(viewportId, lesionId)
  let last = first
  const paint = (drawing: LesionDrawing, place: Place, how: Change) => {
    const { uid, at, image: { pixelSpacing, ...image } } = place
    const from = last.uid === uid ? last.at : at
    last = place
    // How large the brush is on it, nobody knows.
    if (!pixelSpacing) return drawing
    return withRegion(drawing, uid, withStroke(drawing.regions.get(uid), { from, to: at, diameterMm }, how, { ...image, pixelSpacing }))
  }
  const isClose = ({ at: [x, y], image: { pixelSpacing: [down, across] = [1, 1] } }: Place) =>
    Math.hypot((x - last.at[0]) * across, (y - last.at[1]) * down) < diameterMm * CLOSE
  edit.show((drawing) => paint(drawing, first, change))
  return {
    uid: first.uid,
    move: (places, how) => edit.show((drawing) =>
      places.reduce((painted, place, index) => (index < places.length - 1 && isClose(place) ? painted : paint(painted, place, how)), drawing)),
    finish: edit.finish,
  }
}

/** Takes one end of a line elsewhere. */
export function lineEndGesture({ viewportId, lesionId }: Target, axis: 'a' | 'b', end: 'from' | 'to', { uid }: Place): Gesture {
  const edit = beginLesionEdit(viewportId, lesionId)
  return {
    uid,
    move(places) {
      const place = places.at(-1)
      if (place?.uid !== uid) return
      edit.show((drawing) => {
        const line = drawing.lines[axis]
        return line ? { ...drawing, lines: { ...drawing.lines, [axis]: { ...line, [end]: place.at } satisfies Line } } : drawing
      })
    },
    finish: edit.finish,
  }
}

/** The two diameters of a lesion. */
import type { Point2 } from '#shared/lesions/volume-records.ts'
import type { LesionDrawing, Line } from '../../lesions/index.ts'
import { beginLesionEdit, drawingOf, editLesion } from '../measured/edit-lesion.ts'
import { openPath } from './lesion-shapes.ts'
import { changeHand, layPenDown } from './pen.ts'
import type { Place } from './place.ts'
import type { Target, Work } from './work.ts'

type Axis = keyof LesionDrawing['lines']

/**
 * A new diameter, drawn by dragging or with two clicks. Afterwards the pen draws the other one. If that is there already, the pen is
 * put down, or the next drag would replace it.
 */
export function newLine({ cell, lesionId, color }: Target, axis: Axis, { uid, at: from }: Place): Work {
  let to = from
  let presses = 1
  return {
    uid,
    move(places) {
      to = places.findLast((place) => place.uid === uid)?.at ?? to
    },
    press({ at }) {
      to = at
      presses += 1
      return false
    },
    release(_, isClick) {
      if (isClick && presses === 1) return false
      editLesion(cell, lesionId, (drawing) => ({ ...drawing, lines: { ...drawing.lines, [axis]: { image: uid, from, to } satisfies Line } }))
      const other = axis === 'a' ? 'b' : 'a'
      if (drawingOf(cell, lesionId)?.lines[other]) layPenDown(cell)
      else changeHand(cell, { draws: other })
      return true
    },
    undo: () => false,
    draft: () => [{ path: openPath([from, to]), paint: { fill: 'none', stroke: color, 'stroke-width': 2 } }],
  }
}

/** Moves one end of a diameter, or the whole of it. */
export function movedLine({ cell, lesionId }: Target, axis: Axis, part: 'from' | 'to' | 'line', { uid, at: start }: Place): Work {
  const edit = beginLesionEdit(cell, lesionId)
  const before = drawingOf(cell, lesionId)?.lines[axis]
  return {
    uid,
    move(places) {
      const place = places.findLast((each) => each.uid === uid)
      if (!before || !place) return
      const moved = ([x, y]: Point2): Point2 => [x + place.at[0] - start[0], y + place.at[1] - start[1]]
      const line: Line = part === 'line' ? { ...before, from: moved(before.from), to: moved(before.to) } : { ...before, [part]: place.at }
      edit.show((drawing) => ({ ...drawing, lines: { ...drawing.lines, [axis]: line } }))
    },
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

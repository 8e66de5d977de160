/** Decides what a press on the image begins. */
import type { Change } from '../../../workers/lesions/drawing/spans.ts'
import { activeLesion } from '../../lesions/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'
import { edgeSnap } from './edge-snap.ts'
import { acceptGhosts } from './ghosts.ts'
import { movedLine, newLine } from './lines.ts'
import { penIn } from './pen.ts'
import { distanceOnScreen, type Place } from './place.ts'
import { brushStroke, penStroke } from './strokes.ts'
import type { Target, Work } from './work.ts'

/** Where a diameter is shorter than this on screen, its ends lie all but where the other one begins. */
const SHORT_PX = 24

type Press = {
  readonly place: Place
  /** What lies under the pointer and can be taken hold of. See `Shape`. */
  readonly taken: string | null | undefined
  readonly time: number
  /**
   * Answers whether the pen adds or takes. It is asked as late as possible, since the user may press or release Ctrl
   * before he really begins to draw.
   */
  readonly change: () => Change
  readonly redraw: () => void
}

/** Begins what a press on the image draws. Answers undefined if it draws nothing. */
export function beginWork(cell: MeasuredCell, press: Press): Work | undefined {
  const { place, taken, time, change, redraw } = press
  const list = cell.lesions.getState()
  const { mode, brushMm } = list.hand
  const { id, color, drawing: { lines } } = activeLesion(list)
  const draws = penIn(cell)
  const target: Target = { cell, lesionId: id, color }
  if (draws === 'a' || draws === 'b') {
    // Many people correct the ends of one diameter before they draw the other.
    const other = draws === 'a' ? 'b' : 'a'
    const isEnd = taken === `${other}-from` || taken === `${other}-to`
    if (!isEnd || distanceOnScreen(cell, lines[other]!.from, lines[other]!.to) < SHORT_PX) return newLine(target, draws, place)
  }
  if (taken === 'ghost') return ghostPress(target, place, () => beginWork(cell, { ...press, taken: undefined }))
  if (draws === 'outline' && mode === 'edgeSnap') return edgeSnap(target, place, time, redraw)
  if (taken) return movedLine(target, taken[0] as 'a' | 'b', taken.slice(2) as 'from' | 'to' | 'line', place)
  if (!draws) return undefined
  return mode === 'brush' ? brushStroke(target, place, brushMm, change()) : penStroke(target, place)
}

/** A click on an outline that was filled in accepts it. If the pointer moves before it is released, the user draws. */
function ghostPress({ cell, lesionId }: Target, { uid }: Place, begin: () => Work | undefined): Work {
  let drawing: Work | undefined
  return {
    uid,
    move(places, change) {
      drawing ??= begin()
      drawing?.move(places, change)
    },
    release(change, isClick) {
      if (isClick) void acceptGhosts(cell, lesionId, uid)
      return drawing?.release(change, isClick) ?? true
    },
    get press() {
      return drawing?.press
    },
    leadBack: () => drawing?.leadBack?.() ?? false,
    undo: () => drawing?.undo() ?? false,
    draft: (change) => drawing?.draft?.(change) ?? [],
  }
}

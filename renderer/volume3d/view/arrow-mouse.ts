/** Draws arrows, and moves them by an end, by their text or as a whole. */
import { createStore } from 'zustand/vanilla'
import { distanceInView, distanceToLine, placeOnView, pointBehind, type Point } from '#shared/geometry/view-place.ts'
import { askForArrowText } from '../../tools/index.ts'
import { addArrow, arrows, beginArrowChange, changeArrow, selectArrow, type Arrow } from '../engine/arrows.ts'
import { askPainter } from '../scene/show-volume.ts'
import { sceneNow, type VolumeScene } from '../scene/volume-scene.ts'

export const ARROW_VIEW_ID = 'volume3d'

/** The arrow that is being drawn; it becomes a drawing once it has a text. */
export const arrowDraft = createStore<Pick<Arrow, 'tip' | 'tail'> | Record<'tip' | 'tail', null>>(() => ({ tip: null, tail: null }))

/** The arrow that is being moved. Until it is let go, its tip may lie anywhere in front of the tissue or behind it. */
export const heldArrow = createStore<{ readonly id: string | null }>(() => ({ id: null }))

const HANDLE_PROXIMITY = 10
const HIT_PROXIMITY = 6
/** A press that hardly moved draws nothing. */
const SHORTEST_PX = 8

type Part = 'tip' | 'tail' | 'textAt' | 'body'
type Grip = { readonly arrow: Arrow; readonly part: Part }
/** The text of an arrow that lies under the pointer. */
export type Words = { readonly arrowId: string; readonly middle: Point }

/** An end is held before a text, and a text before the line between the ends. */
function gripAt({ eye, size }: Pick<VolumeScene, 'eye' | 'size'>, shown: readonly Arrow[], at: Point, words?: Words): Grip | undefined {
  const nearest = (part: Part, reach: number, away: (arrow: Arrow) => number): Grip | undefined => {
    const [best] = shown.map((arrow) => ({ arrow, part, away: away(arrow) })).toSorted((a, b) => a.away - b.away)
    return best && best.away <= reach ? best : undefined
  }
  const seen = (point: Arrow['tip']) => placeOnView(eye, size, point)
  const ends = (['tip', 'tail'] as const).map((part) => nearest(part, HANDLE_PROXIMITY, (arrow) => distanceInView(at, seen(arrow[part]))))
  const [tip, tail] = ends
  const end = tip && tail ? (distanceInView(at, seen(tip.arrow.tip)) <= distanceInView(at, seen(tail.arrow.tail)) ? tip : tail) : (tip ?? tail)
  const arrow = shown.find(({ id }) => id === words?.arrowId)
  return (
    end ??
    (arrow && { arrow, part: 'textAt' }) ??
    nearest('body', HIT_PROXIMITY, (arrow) => distanceToLine(at, seen(arrow.tip), seen(arrow.tail)))
  )
}

function moveArrow({ arrow: held, part }: Grip, start: Point, words?: Words) {
  let last = start
  const finish = beginArrowChange(held)
  /** Undo puts another drawing in the place of the arrow, which is then no longer held. */
  const arrowNow = () => arrows.getState().find(({ annotation }) => annotation === held.annotation)
  return {
    move(to: Point) {
      const [scene, arrow] = [sceneNow(), arrowNow()]
      if (!scene || !arrow) return
      const { eye, size } = scene
      const from = last
      last = to
      heldArrow.setState({ id: arrow.id })
      const moved = (point: Arrow['tip']) => {
        const [x, y] = placeOnView(eye, size, point)
        return pointBehind(eye, size, [x + to[0] - from[0], y + to[1] - from[1]], point)
      }
      const { tip, tail } = arrow
      if (part === 'body') changeArrow(arrow, { tip: moved(tip), tail: moved(tail) })
      else changeArrow(arrow, { [part]: moved(arrow[part] ?? pointBehind(eye, size, words?.middle ?? from, tail)) })
    },
    async end(isCancelled: boolean) {
      finish(!isCancelled)
      if (last === start) return
      // The tip is put onto the tissue that it points at. Anywhere else it would point at something different as soon
      // as the view is turned.
      const arrow = arrowNow()
      const point = arrow && (part === 'tip' || part === 'body') && (await askPainter({ about: 'aim', point: arrow.tip }))
      if (arrow && point && arrowNow()) changeArrow(arrow, { tip: point })
      heldArrow.setState({ id: null })
    },
  }
}

/** Takes hold of the arrow under the pointer. Answers undefined if there is none. */
export function holdArrow(scene: VolumeScene, at: Point, words?: Words) {
  const grip = gripAt(scene, arrows.getState(), at, words)
  selectArrow(grip?.arrow.id)
  return grip && moveArrow(grip, at, words)
}

/** Lets the user write other words for the arrow under the pointer, if there is one. */
export function openWords(scene: VolumeScene, at: Point, words?: Words): void {
  const arrow = gripAt(scene, arrows.getState(), at, words)?.arrow
  if (!arrow) return
  askForArrowText(ARROW_VIEW_ID, (text) => {
    if (text === undefined || !arrows.getState().some(({ annotation }) => annotation === arrow.annotation)) return
    const finish = beginArrowChange(arrow)
    changeArrow(arrow, { text })
    finish()
  }, arrow.text)
}

/** The arrow points to where the drag ends. */
export function drawArrow({ eye, size, grid }: VolumeScene, start: Point) {
  let last = start
  const show = (tip: Arrow['tip']) => arrowDraft.setState({ tip, tail: pointBehind(eye, size, start, tip) }, true)
  return {
    move(to: Point) {
      last = to
      show(pointBehind(eye, size, last))
    },
    async end(isCancelled: boolean) {
      if (isCancelled || distanceInView(start, last) < SHORTEST_PX) return arrowDraft.setState({ tip: null, tail: null }, true)
      const aimed = pointBehind(eye, size, last)
      show((await askPainter({ about: 'aim', point: aimed })) ?? aimed)
      askForArrowText(ARROW_VIEW_ID, (text) => {
        const { tip: at, tail } = arrowDraft.getState()
        arrowDraft.setState({ tip: null, tail: null }, true)
        if (text !== undefined && at) addArrow({ tip: at, tail, text }, grid)
      })
    },
  }
}

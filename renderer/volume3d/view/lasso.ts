/** The freehand loop that the user draws around what is to be cut away. */
import { createStore } from 'zustand/vanilla'
import { distanceInView, type Point } from '#shared/geometry/view-place.ts'
import { pushEscape } from '../../ui/index.ts'
import { cutFreehand } from '../scene/cut-steps.ts'

const MIN_POINTS = 6
const MIN_PATH_PX = 40
const SAMPLE_SPACING_PX = 2.5

/** The points of the loop while it is drawn, and none otherwise. */
export const lasso = createStore<readonly Point[]>(() => [])

/** A point is added only after the hand has moved on. */
const withPoint = (points: readonly Point[], point: Point): readonly Point[] =>
  distanceInView(points.at(-1)!, point) < SAMPLE_SPACING_PX ? points : [...points, point]

/** A click or a twitch of the hand must cut nothing. */
function isOutline(points: readonly Point[]): boolean {
  const path = points.reduce((sum, point, index) => sum + (index > 0 ? distanceInView(points[index - 1]!, point) : 0), 0)
  return points.length >= MIN_POINTS && path >= MIN_PATH_PX
}

/** Escape gives the loop up, and the hand then draws nothing until the button is pressed anew. */
export function drawLasso(at: Point) {
  lasso.setState([at], true)
  const forgetEscape = pushEscape(() => lasso.setState([], true))
  return {
    move: (to: Point) => lasso.setState((points) => (points.length > 0 ? withPoint(points, to) : points), true),
    end(isCancelled: boolean) {
      forgetEscape()
      const points = lasso.getState()
      lasso.setState([], true)
      if (!isCancelled && isOutline(points)) void cutFreehand(points)
    },
  }
}

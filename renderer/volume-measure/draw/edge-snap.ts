/** An outline made of clicks. Between two of them it follows the edges in the image. */
import type { Point2, Polygon } from '#shared/lesions/volume-records.ts'
import { withPolygon } from '../../../workers/lesions/drawing/draw.ts'
import { findEdges, type EdgeFinder, type GreyImage } from '../../../workers/lesions/drawing/edge-path.ts'
import { imageValues, stackView } from '../../imaging/index.ts'
import { editLesion, withRegion } from '../measured/edit-lesion.ts'
import { dot, openPath } from './lesion-shapes.ts'
import { distanceOnScreen, type Place } from './place.ts'
import type { Target, Work } from './work.ts'

/** A click this close to the first point closes the outline once that has three points. A small lesion is hardly wider than this. */
const CLOSE_PX = 10
const DOUBLE_CLICK_PX = 4
export const DOUBLE_CLICK_MS = 400

export function edgeSnap({ cell, lesionId, color }: Target, start: Place, startTime: number, redraw: () => void): Work {
  const { uid, image, imageId } = start
  const clicked: Point2[] = [start.at]
  let way: Polygon = [start.at]
  /** The outline as it was before each click, for undo. */
  const earlier: Polygon[] = []
  let live: Polygon = []
  let last = { at: start.at, time: startTime }
  let grey: GreyImage | undefined
  let finder: EdgeFinder | undefined
  const wayTo = (point: Point2): Polygon => finder?.pathTo(point) ?? [point]
  const lookFrom = (point: Point2) => {
    finder = grey && findEdges(grey, point)
  }
  const close = () => {
    const outline = [...way, ...wayTo(way[0]!)]
    editLesion(cell, lesionId, (drawing) => withRegion(drawing, uid, withPolygon(drawing.regions.get(uid), outline, 'add', image)))
  }

  imageValues(imageId).then((values) => {
    const range = stackView(cell.viewportId)?.range()
    if (!values || !range) return
    grey = { ...values, range: [range.lower, range.upper] }
    lookFrom(way.at(-1)!)
    if (way.length === 1 && finder) way = [(clicked[0] = finder.from)]
    redraw()
  }).catch((error: unknown) => console.error('[volumeMeasure] the edges of the image are not known:', error))

  return {
    uid,
    move(places) {
      const place = places.findLast((each) => each.uid === uid)
      live = place ? wayTo(place.at) : []
    },
    press({ at }, time) {
      const isDouble = time - last.time < DOUBLE_CLICK_MS && distanceOnScreen(cell, at, last.at) < DOUBLE_CLICK_PX
      last = { at, time }
      if (isDouble || (clicked.length > 2 && distanceOnScreen(cell, at, way[0]!) < CLOSE_PX)) {
        close()
        return true
      }
      earlier.push(way)
      way = [...way, ...wayTo(at)]
      live = []
      clicked.push(way.at(-1)!)
      lookFrom(way.at(-1)!)
      return false
    },
    release: () => false,
    leadBack() {
      if (clicked.length === 1) return false
      void cell.goTo({ imageId })
      return true
    },
    undo() {
      const before = earlier.pop()
      if (!before) return false
      way = before
      live = []
      clicked.pop()
      lookFrom(way.at(-1)!)
      return true
    },
    draft: () => {
      const paint = { fill: 'none', stroke: color, 'stroke-width': 1.5 }
      return [
        { path: openPath([...way, ...live]), paint: { ...paint, fill: color, 'fill-opacity': 0.1 } },
        ...clicked.map((point, index) => ({ path: dot(point), paint: { ...paint, 'stroke-width': index === 0 ? 9 : 5, 'stroke-linecap': 'round' } })),
      ]
    },
  }
}

/** An outline that is clicked together point by point; between two clicks it follows the edges of the image. */
import type { Point2, Polygon } from '#shared/volume-records.ts'
import { findEdges, type EdgeFinder, type GreyImage } from '../../../workers/lesions/drawing/edge-path.ts'
import { imageValues, stackView } from '../../imaging/index.ts'
import { dot, openPath, type Shape } from './lesion-shapes.ts'
import type { Place } from './place.ts'

export type EdgeSnap = {
  readonly place: Place
  /** A click there closes it. */
  first(): Point2
  aim(point: Point2): void
  click(point: Point2): void
  /** Along the edge back to where it began. */
  close(): Polygon
  draft(color: string): readonly Shape[]
}

export function startEdgeSnap(viewportId: string, place: Place, onReady: () => void): EdgeSnap {
  const clicked: Point2[] = [place.at]
  let way: Polygon = [place.at]
  let live: Polygon = []
  let image: GreyImage | undefined
  let finder: EdgeFinder | undefined
  const wayTo = (point: Point2): Polygon => finder?.pathTo(point) ?? [point]
  const lookFrom = (point: Point2) => {
    finder = image && findEdges(image, point)
  }
  imageValues(place.imageId).then((values) => {
    const range = stackView(viewportId)?.range()
    if (!values || !range) return
    image = { ...values, range: [range.lower, range.upper] }
    lookFrom(clicked.at(-1)!)
    if (way.length === 1 && finder) way = [(clicked[0] = finder.from)]
    onReady()
  }).catch((error: unknown) => console.error('[volumeMeasure] the edges of the image are not known:', error))
  return {
    place,
    first: () => way[0]!,
    aim(point) {
      live = wayTo(point)
    },
    click(point) {
      way = [...way, ...wayTo(point)]
      live = []
      clicked.push(way.at(-1)!)
      lookFrom(way.at(-1)!)
    },
    close: () => [...way, ...wayTo(way[0]!)],
    draft: (color) => {
      const look = { fill: 'none', stroke: color, 'stroke-width': 1.5 }
      return [
        { path: openPath([...way, ...live]), look: { ...look, fill: color, 'fill-opacity': 0.1 } },
        ...clicked.map((point, index) => ({ path: dot(point), look: { ...look, 'stroke-width': index === 0 ? 9 : 5, 'stroke-linecap': 'round' } })),
      ]
    },
  }
}

import { distanceInView } from '#shared/geometry/view-place.ts'
import type { Point2 } from '#shared/lesions/volume-records.ts'
import { stackView } from '../../imaging/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'

/** How far two places of an image are apart on screen, in px. While the cell shows none, they are infinitely far apart. */
export function distanceOnScreen({ viewportId }: Pick<MeasuredCell, 'viewportId'>, ...points: readonly [Point2, Point2]): number {
  const [one, other] = points.map((point) => stackView(viewportId)?.placeOfPixel(...point))
  return one && other ? distanceInView(one, other) : Infinity
}

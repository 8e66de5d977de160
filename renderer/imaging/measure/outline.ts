/** The outlines of regions that the user drew, as closed lines of points in the patient. Without points while nothing is enclosed. */
import type { Types } from '@cornerstonejs/tools'
import { along, midpoint, minus, type Vector3 } from '#shared/geometry/vectors.ts'

/** An ellipse becomes a polygon with this many corners, which is closer to it than a pixel. */
const ELLIPSE_CORNERS = 360

type Data = Types.Annotation['data']
type Outline = (data: Data) => readonly Vector3[]

/** The points that make up a drawing: those of a line drawn by hand, or the handles. */
export const pointsOf = ({ contour, handles }: Data): readonly Vector3[] => contour?.polyline ?? handles?.points ?? []

/** The drawing holds the lower, upper, left and right end of the ellipse, in this order. */
const ellipseOutline: Outline = (data) => {
  const [lower, upper, left, right] = pointsOf(data)
  if (!lower || !upper || !left || !right) return []
  const centre = midpoint(left, right)
  const [toRight, toUpper] = [minus(right, centre), minus(upper, lower)]
  return Array.from({ length: ELLIPSE_CORNERS }, (_, corner) => {
    const angle = (corner / ELLIPSE_CORNERS) * 2 * Math.PI
    return along(centre, [Math.cos(angle), toRight], [Math.sin(angle) / 2, toUpper])
  })
}

/** The drawing holds the corners row by row and not in their order round the rectangle. */
export const rectangleOutline: Outline = (data) => {
  const [a, b, c, d] = pointsOf(data)
  return a && b && c && d ? [a, b, d, c] : []
}

const freehandOutline: Outline = ({ contour }) => (contour?.closed ? (contour.polyline ?? []) : [])

/** By the names that the toolkit gives to the drawings of each tool. */
const OUTLINES = {
  RectangleROI: rectangleOutline, EllipticalROI: ellipseOutline, PlanarFreehandROI: freehandOutline,
} as const satisfies Record<string, Outline>

export type RegionToolName = keyof typeof OUTLINES

/** What a drawing of this tool encloses. */
export const outlineOf = (tool: string | undefined, data: Data): readonly Vector3[] => OUTLINES[tool as RegionToolName]?.(data) ?? []

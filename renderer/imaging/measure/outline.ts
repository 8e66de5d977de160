/** The edge of a region that the user drew, as a closed line of points in the patient. */
import type { Types } from '@cornerstonejs/tools'
import { along, minus } from '#shared/geometry/vectors.ts'
import type { Vector3 } from '#shared/images/instance-record.ts'

/** Corners of what stands for an ellipse: far closer to it than a pixel. */
const ELLIPSE_CORNERS = 360

type Points = readonly Vector3[]

/** From its lower and upper, then its left and right end. */
function ellipse([lower, upper, left, right]: Points): Vector3[] {
  if (!lower || !upper || !left || !right) return []
  const centre = along(left, [0.5, minus(right, left)])
  const [toRight, toUpper] = [minus(right, centre), minus(upper, lower)]
  return Array.from({ length: ELLIPSE_CORNERS }, (_, corner) => {
    const angle = (corner / ELLIPSE_CORNERS) * 2 * Math.PI
    return along(centre, [Math.cos(angle), toRight], [Math.sin(angle) / 2, toUpper])
  })
}

/** Its handles go from row to row, not round. */
const rectangle = ([a, b, c, d]: Points): Vector3[] => (a && b && c && d ? [a, b, d, c] : [])

/** By the toolkit's names. */
const OUTLINES: Readonly<Record<string, (data: Types.Annotation['data']) => readonly Vector3[]>> = {
  RectangleROI: ({ handles }) => rectangle(handles?.points ?? []),
  WindowLevelRegion: ({ handles }) => rectangle(handles?.points ?? []),
  EllipticalROI: ({ handles }) => ellipse(handles?.points ?? []),
  PlanarFreehandROI: ({ contour }) => (contour?.closed ? (contour.polyline ?? []) : []),
}

/** Nothing for what encloses nothing: other tools, and a line whose ends do not meet. */
export function outlineOf({ metadata, data }: Types.Annotation): readonly Vector3[] | undefined {
  const outline = OUTLINES[metadata?.toolName ?? '']?.(data)
  return outline && outline.length >= 3 ? outline : undefined
}

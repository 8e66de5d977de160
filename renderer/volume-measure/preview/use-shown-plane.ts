import { useMemo } from 'react'
import { useStore } from 'zustand'
import { along, cross, lengthOf, minus, unit, type Vector3 } from '#shared/geometry/vectors.ts'
import { cellView } from '../../imaging/index.ts'
import { placeInStack, type StackAxes } from '../body/stack-axes.ts'
import { gapBetween } from '../measured/slice-heights.ts'
import type { Stack } from '../measured/stack.ts'
import { useMeasuredCell } from '../measured/use-measured-cell.ts'
import type { StackPlane } from './space.ts'

/** The plane that the cell shows, be it an acquired image or rebuilt. The component is drawn anew whenever the user scrolls. */
export function useShownPlane(axes: StackAxes | undefined, stack: Stack): StackPlane | undefined {
  const { image, viewportId } = useMeasuredCell()
  const shown = useStore(image)
  return useMemo(() => {
    const plane = shown && cellView(viewportId)?.plane()
    const { images, spacingMm, positionsMm } = stack
    if (!plane || !axes || !spacingMm) return undefined
    const heights = { spacingMm, ...(positionsMm && { positionsMm }) }
    const last = images.length - 1
    // The axes count in steps that are alike, and the middle of the first slice lies half its own height from the start.
    const step = last > 0 ? gapBetween(heights, 0, last) / last : spacingMm
    const half = last > 0 ? gapBetween(heights, 0, 1) / 2 : spacingMm / 2
    const [columnMm, rowMm] = [lengthOf(axes.column), lengthOf(axes.row)]
    const side = unit(cross(plane.normal, Math.abs(plane.normal[0]) < 0.8 ? [1, 0, 0] : [0, 1, 0]))
    const placeOf = (place: Vector3): Vector3 => {
      const [column, row, slice] = placeInStack(axes, place)
      return [column * columnMm, row * rowMm, (slice - 0.5) * step + half]
    }
    const point = placeOf(plane.ipp)
    const [one, other] = [side, cross(plane.normal, side)].map((way) => minus(placeOf(along(plane.ipp, [1, way])), point)) as [Vector3, Vector3]
    return { point, normal: unit(cross(one, other)) }
  }, [shown, viewportId, axes, stack])
}

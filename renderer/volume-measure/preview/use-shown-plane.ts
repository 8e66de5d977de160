import { useMemo } from 'react'
import { useStore } from 'zustand'
import { along, cross, minus, unit, type Vector3 } from '#shared/geometry/vectors.ts'
import type { Spacing } from '../../../workers/lesions/body/diameters.ts'
import { cellView } from '../../imaging/index.ts'
import { placeInStack, type StackAxes } from '../body/stack-axes.ts'
import { useMeasuredCell } from '../measured/use-measured-cell.ts'
import type { StackPlane } from './space.ts'

/** The plane that the cell shows, be it an acquired image or rebuilt. The component is drawn anew whenever the user scrolls. */
export function useShownPlane(axes: StackAxes | undefined, spacing: Spacing | undefined): StackPlane | undefined {
  const { image, viewportId } = useMeasuredCell()
  const shown = useStore(image)
  return useMemo(() => {
    const plane = shown && cellView(viewportId)?.plane()
    if (!plane || !axes || !spacing) return undefined
    const side = unit(cross(plane.normal, Math.abs(plane.normal[0]) < 0.8 ? [1, 0, 0] : [0, 1, 0]))
    const placeOf = (place: Vector3): Vector3 => {
      const [column, row, slice] = placeInStack(axes, place)
      return [column * spacing.column, row * spacing.row, slice * spacing.slice]
    }
    const point = placeOf(plane.ipp)
    const [one, other] = [side, cross(plane.normal, side)].map((way) => minus(placeOf(along(plane.ipp, [1, way])), point)) as [Vector3, Vector3]
    return { point, normal: unit(cross(one, other)) }
  }, [shown, viewportId, axes, spacing])
}

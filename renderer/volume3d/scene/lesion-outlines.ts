/** Brings a saved lesion from the images on which it was outlined into the volume that is shown. */
import { pointAt, voxelAt, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { withOwnUids } from '#shared/images/own-uids.ts'
import type { StoredOutline, VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import type { LesionOutlines, Outline } from '../../../workers/volume3d/messages.ts'

/** A painted lesion may have a mask but no outline. The rectangle around the mask then takes its place. */
function outerOf({ outer, brushMaskRle }: StoredOutline): Outline {
  if (outer.length >= 3 || !brushMaskRle) return outer
  const { x, y, width, height, resolution = 1 } = brushMaskRle
  const [left, top, right, bottom] = [x, y, x + width, y + height].map((at) => at / resolution) as [number, number, number, number]
  return [[left, top], [right, top], [right, bottom], [left, bottom]]
}

/** Outlines on images that the volume does not hold are left out. */
export function outlinesInVolume({ outlines }: VolumeResultRecord, instances: readonly InstanceRecord[], grid: VolumeGrid): LesionOutlines {
  const images = new Map(withOwnUids(instances).map((instance) => [instance.sopInstanceUID?.trim(), instance]))
  const shownOn = new Map<number, string>()
  return outlines.flatMap((outline) => {
    const uid = outline.sopInstanceUID.trim()
    const { imagePositionPatient: corner, rows, columns } = images.get(uid) ?? {}
    const polygons = [outerOf(outline), ...outline.holes].filter(({ length }) => length >= 3)
    if (!corner || outerOf(outline).length < 3) return []
    const [right, down, slice] = voxelAt(grid, corner)
    const index = Math.round(slice)
    // Of a very long series, the volume holds only some slices, and several images belong to each. The outline of one
    // of them is enough.
    if (index < 0 || index >= grid.slices || (shownOn.get(index) ?? uid) !== uid) return []
    shownOn.set(index, uid)
    // The correction of a gantry tilt moves each slice within a larger volume, and the outlines have to move along.
    const isMoved = rows !== grid.rows || columns !== grid.columns
    return [{ slice: index, polygons: isMoved ? polygons.map((polygon) => polygon.map(([x, y]) => [x + right, y + down] as const)) : polygons }]
  })
}

export type LesionSize = { readonly centre: Vector3; readonly diagonal: number }

/** The box around the lesion, in mm of the patient. */
export function sizeOfLesion(outlines: LesionOutlines, grid: VolumeGrid): LesionSize | undefined {
  const points = outlines.flatMap(({ slice, polygons }) =>
    polygons.flat().map(([x, y]) => pointAt(grid, [x - 0.5, y - 0.5, slice])),
  )
  if (points.length === 0) return undefined
  const ends = [0, 1, 2].map((axis) => points.reduce(([low, high], point) => [Math.min(low, point[axis]!), Math.max(high, point[axis]!)] as const, [Infinity, -Infinity] as const))
  return {
    centre: ends.map(([low, high]) => (low + high) / 2) as unknown as Vector3,
    diagonal: Math.hypot(...ends.map(([low, high]) => high - low)),
  }
}

/** A saved lesion, from the images that it was outlined on to the volume that is shown. */
import { pointAt, voxelAt, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { withOwnUids } from '#shared/images/own-uids.ts'
import type { StoredOutline, VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import type { LesionOutlines, Outline } from '../../../workers/volume3d/messages.ts'

/** One that was painted may have no line around it: its frame stands in. */
function outerOf({ outer, brushMaskRle }: StoredOutline): Outline {
  if (outer.length >= 3 || !brushMaskRle) return outer
  const { x, y, width, height, resolution = 1 } = brushMaskRle
  const [left, top, right, bottom] = [x, y, x + width, y + height].map((at) => at / resolution) as [number, number, number, number]
  return [[left, top], [right, top], [right, bottom], [left, bottom]]
}

/** Nothing of those on images that the volume does not hold. */
export function outlinesInVolume({ outlines }: VolumeResultRecord, instances: readonly InstanceRecord[], grid: VolumeGrid): LesionOutlines {
  const images = new Map(withOwnUids(instances).map((instance) => [instance.sopInstanceUID?.trim(), instance]))
  const shownOn = new Map<number, string>()
  return outlines.flatMap((outline) => {
    const uid = outline.sopInstanceUID.trim()
    const { imagePositionPatient: corner, rows, columns } = images.get(uid) ?? {}
    const polygons = [outerOf(outline), ...outline.holes].filter(({ length }) => length >= 3)
    if (!corner || outerOf(outline).length < 3) return []
    const [right, down, slice] = voxelAt(grid, corner)
    const place = Math.round(slice)
    // A very long series has several images for each slice of its volume: one of them tells enough.
    if (place < 0 || place >= grid.slices || (shownOn.get(place) ?? uid) !== uid) return []
    shownOn.set(place, uid)
    // Only a volume with the tilt corrected, which takes more room, has its slices moved to where they lie.
    const isMoved = rows !== grid.rows || columns !== grid.columns
    return [{ slice: place, polygons: isMoved ? polygons.map((polygon) => polygon.map(([x, y]) => [x + right, y + down] as const)) : polygons }]
  })
}

export type LesionSize = { readonly centre: Vector3; readonly diagonal: number }

/** Of the box around it, in the patient. */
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

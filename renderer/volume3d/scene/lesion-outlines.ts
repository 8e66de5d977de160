/** Brings a saved lesion from the images on which it was outlined into the volume that is shown. */
import { pointAt, voxelAt, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { withOwnUids } from '#shared/images/own-uids.ts'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import type { LesionSlice } from '../../../workers/lesions/body/body.ts'
import { regionsOf } from '../../../workers/lesions/drawing/stored-outlines.ts'
import { areaOf, type Region } from '../../../workers/lesions/region.ts'

/**
 * True if a lesion that has grown is saved with the volume of its outlines alone. Then the slices between them were rubbed out, and are
 * not filled in.
 */
function isWhole({ threshold, volumeCm3, spacingMm }: VolumeResultRecord, regions: Iterable<Region>, [row, column]: readonly [number, number]): boolean {
  const pixels = [...regions].reduce((sum, region) => sum + areaOf(region), 0)
  return threshold !== undefined && Math.abs((pixels * row * column * spacingMm) / 1000 - volumeCm3) <= volumeCm3 * 0.01
}

/** Outlines on images that the volume does not hold are left out. */
export function lesionInVolume(lesion: VolumeResultRecord, instances: readonly InstanceRecord[], grid: VolumeGrid): readonly LesionSlice[] {
  const { outlines } = lesion
  const images = new Map(withOwnUids(instances).map((instance) => [instance.sopInstanceUID?.trim(), instance]))
  const known = outlines.map((outline) => ({ ...outline, sopInstanceUID: outline.sopInstanceUID.trim() })).filter(({ sopInstanceUID }) => images.has(sopInstanceUID))
  const { rows = grid.rows, columns = grid.columns, pixelSpacing = [1, 1] } = images.get(known[0]?.sopInstanceUID) ?? {}
  const slices = new Map<number, LesionSlice>()
  const regions = regionsOf(known, { rows, columns })
  const isApart = isWhole(lesion, regions.values(), pixelSpacing)
  for (const [uid, { lines: _, ...region }] of regions) {
    const { imagePositionPatient: corner } = images.get(uid)!
    if (!corner) continue
    const [right, down, at] = voxelAt(grid, corner)
    const slice = Math.round(at)
    // Of a very long series, the volume holds only some slices, and several images belong to each. The outline of one
    // of them is enough.
    if (slice < 0 || slice >= grid.slices || slices.has(slice)) continue
    // The correction of a gantry tilt moves each slice within a larger volume, and the outlines have to move along.
    const isMoved = rows !== grid.rows || columns !== grid.columns
    const moved = (cell: number, pixels: number) => (isMoved ? cell + Math.round(pixels * (region.resolution ?? 1)) : cell)
    slices.set(slice, { slice, ...(isApart && { isApart }), region: { ...region, x: moved(region.x, right), y: moved(region.y, down) } })
  }
  return [...slices.values()]
}

export type LesionSize = { readonly centre: Vector3; readonly diagonal: number }

/** The box around the lesion, in mm of the patient. */
export function sizeOfLesion(lesion: readonly LesionSlice[], grid: VolumeGrid): LesionSize | undefined {
  const points = lesion.flatMap(({ slice, region: { x, y, width, height, resolution = 1 } }) =>
    [x, x + width].flatMap((column) => [y, y + height].map((row) => pointAt(grid, [column / resolution - 0.5, row / resolution - 0.5, slice]))),
  )
  if (points.length === 0) return undefined
  const ends = [0, 1, 2].map((axis) => points.reduce(([low, high], point) => [Math.min(low, point[axis]!), Math.max(high, point[axis]!)] as const, [Infinity, -Infinity] as const))
  return {
    centre: ends.map(([low, high]) => (low + high) / 2) as unknown as Vector3,
    diagonal: Math.hypot(...ends.map(([low, high]) => high - low)),
  }
}

/** Reads the values inside a region. */
import { along, cross, lengthOf, minus, unit, type Vector3 } from '#shared/geometry/vectors.ts'
import { isColour } from '../headers/pixel-values.ts'
import { forEachRow, type GridPoint } from './polygon-rows.ts'
import { beamOf, valueBetween, valueThrough, type Slab } from './slab.ts'
import { voxelGridOf, type VoxelGrid } from './voxel-grid.ts'

export type Region = {
  readonly outline: readonly Vector3[]
  readonly grid: VoxelGrid
  /** The id of the image or the volume that the region lies on. */
  readonly imageOrVolume: string
  /** Where the region lies on a thick slice: its values are those that are shown. */
  readonly slab?: Slab
}

/**
 * The region on the image or volume with this id. Answers undefined for an outline that encloses nothing, and while the
 * image or volume is not in memory.
 */
export function regionWithin(outline: readonly Vector3[], imageOrVolume = '', slab?: Slab): Region | undefined {
  const grid = outline.length >= 3 ? voxelGridOf(imageOrVolume) : undefined
  return grid && { outline, grid, imageOrVolume, slab }
}

/** A vector at a right angle to the outline. Its length is twice the area. */
function areaVector([first, ...others]: readonly Vector3[]): Vector3 {
  if (!first) return [0, 0, 0]
  // Corners are taken relative to the first one. Otherwise the outline's distance from the origin would use up the digits.
  const corners = others.map((corner) => minus(corner, first))
  return corners.slice(1).reduce<Vector3>((sum, corner, index) => along(sum, [1, cross(corners[index]!, corner)]), [0, 0, 0])
}

export const areaOf = (outline: readonly Vector3[]): number => lengthOf(areaVector(outline)) / 2

/**
 * Hands over the values of all voxels whose centres lie inside, some at a time. On an image these are its pixels. In a
 * volume they are what the plane of the region shows, one for each row and column of voxels that it cuts.
 */
export function readValues({ outline, grid, slab }: Region, take: (values: ArrayLike<number>) => void): void {
  const corners = outline.map(grid.toVoxel)
  const normal = areaVector(corners)
  // The region is projected along the axis that runs through its plane most steeply.
  const depth = normal.reduce((steepest, along, axis) => (Math.abs(along) > Math.abs(normal[steepest]!) ? axis : steepest), 0)
  const [across, down] = [0, 1, 2].filter((axis) => axis !== depth) as [number, number]
  const [corner] = corners
  const slopeAcross = normal[across]! / normal[depth]!
  const slopeDown = normal[down]! / normal[depth]!
  if (!Number.isFinite(slopeAcross + slopeDown) || !corner) return
  const beam = slab && beamOf(minus(grid.toVoxel(along(outline[0]!, [slab.thicknessMm, unit(areaVector(outline))])), corner))

  const polygon = corners.map((point): GridPoint => [point[across]!, point[down]!])
  forEachRow(polygon, [grid.size[across]!, grid.size[down]!], (row, first, last) => {
    if (depth === 2 && grid.rowAt) return take(grid.rowAt(row, first, last))
    const values: number[] = []
    const voxel: [number, number, number] = [0, 0, 0]
    voxel[down] = row
    for (let column = first; column <= last; column++) {
      voxel[across] = column
      voxel[depth] = corner[depth]! - slopeAcross * (column - corner[across]!) - slopeDown * (row - corner[down]!)
      const value = slab && beam ? valueThrough(grid, slab.shows, voxel, beam) : valueBetween(grid, depth, voxel)
      if (Number.isFinite(value)) values.push(value)
    }
    take(values)
  })
}

/** The same region twice: with the least and with the greatest channel of each pixel as its value. */
export function endsOfChannels(region: Region): readonly [least: Region, greatest: Region] {
  const { grid } = region
  const { channelsAt } = grid
  const withEnd = (end: 0 | 1): Region => (channelsAt ? { ...region, grid: { ...grid, valueAt: (...voxel) => channelsAt(...voxel)[end] } } : region)
  return [withEnd(0), withEnd(1)]
}

/** Whether some pixels in the region have a colour. Their values are those of the red channel alone. */
export function isInColour(region: Region): boolean {
  const { grid } = region
  const { channelsAt } = grid
  if (!channelsAt) return false
  let isFound = false
  readValues({ ...region, grid: { ...grid, valueAt: (...voxel) => Number(isColour(channelsAt(...voxel))) } }, (colours) => void (isFound ||= Array.prototype.includes.call(colours, 1)))
  return isFound
}

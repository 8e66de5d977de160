/** The voxels that a region was drawn on: the pixels of an image, or the volume behind a rebuilt plane. */
import { cache, type Types } from '@cornerstonejs/core'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { ImageId } from '../headers/image-id.ts'
import { patientToPixel } from '../headers/pixel-geometry.ts'
import { channelsOf, valueOfVoxel } from '../headers/pixel-values.ts'
import { imageLike } from './target.ts'

export type VoxelGrid = {
  readonly size: Vector3
  /** The image itself. For a volume, one of its images, which tells the modality and the pixel size. */
  readonly imageId: ImageId | undefined
  /** Where a point lies on the grid. The centre of each voxel is at whole numbers. */
  toVoxel(patientPoint: Vector3): Vector3
  /** The value after the modality's rescale. */
  valueAt(i: number, j: number, k: number): number
  /** The least and the greatest channel of a pixel. Some files store greys as colours, whose channels then hardly differ. */
  channelsAt?(i: number, j: number, k: number): readonly [least: number, greatest: number]
  /** The values of a row in one go, which is many times as fast. Absent where they do not lie in memory as they are. */
  rowAt?(row: number, first: number, last: number): ArrayLike<number>
}

/** The voxels of an image or a volume, by its id. Answers undefined while it is not in memory. */
export function voxelGridOf(imageOrVolume: string): VoxelGrid | undefined {
  const image = cache.getImage(imageOrVolume)
  return image ? gridOfImage(imageOrVolume, image) : gridOfVolume(imageOrVolume)
}

function gridOfImage(imageId: ImageId, image: Types.IImage): VoxelGrid | undefined {
  const { voxelManager, columns, rows } = image
  if (!voxelManager) return undefined
  const pixels = !image.color ? voxelManager.getScalarData() : undefined
  return {
    size: [columns, rows, 1],
    imageId,
    toVoxel(point) {
      const [column, row] = patientToPixel(imageId, point) ?? [NaN, NaN]
      return [column - 0.5, row - 0.5, 0]
    },
    valueAt: (column, row) => valueOfVoxel(voxelManager.getAtIJK(column, row, 0)),
    ...(image.color && { channelsAt: (column, row) => channelsOf(voxelManager.getAtIJK(column, row, 0)) }),
    ...(pixels && { rowAt: (row, first, last) => pixels.subarray(row * columns + first, row * columns + last + 1) }),
  }
}

function gridOfVolume(volumeId: string): VoxelGrid | undefined {
  const volume = cache.getVolume(volumeId)
  if (!volume?.voxelManager || !volume.imageData) return undefined
  const { voxelManager, imageData, dimensions, imageIds } = volume
  const [columns] = dimensions
  // A thick slice takes millions of voxels, for each of which the toolkit would look for its image anew.
  const slices = imageIds.map((imageId) => {
    const image = cache.getImage(imageId)
    return image?.color ? undefined : image?.voxelManager?.getScalarData()
  })
  return {
    size: dimensions as Vector3,
    imageId: imageLike(volumeId),
    toVoxel: (point) => imageData.worldToIndex(point as Types.Point3) as unknown as Vector3,
    valueAt: (i, j, k) => slices[k]?.[j * columns + i] ?? valueOfVoxel(voxelManager.getAtIJK(i, j, k)),
    ...(slices.includes(undefined) && { channelsAt: (i, j, k) => channelsOf(voxelManager.getAtIJK(i, j, k)) }),
  }
}

/** The voxels that a region was drawn on: those of an image, or of the volume of a rebuilt plane. */
import { cache, type Types } from '@cornerstonejs/core'
import type { Vector3 } from '#shared/images/instance-record.ts'
import type { ImageId } from '../headers/image-id.ts'
import { patientToPixel } from '../headers/pixel-geometry.ts'
import { valueOfVoxel } from '../headers/pixel-values.ts'
import { imageLike } from './target.ts'

export type VoxelGrid = {
  readonly size: Vector3
  /** An image; of a volume any that it was made of, which speaks for its modality and the size of its pixels. */
  readonly imageId: ImageId | undefined
  /** The centre of each voxel is at whole numbers. */
  toVoxel(patientPoint: Vector3): Vector3
  /** After the modality's rescale. */
  valueAt(i: number, j: number, k: number): number
  /** Where the values lie in memory as they are: those of a row in one go, which is many times as fast. */
  rowAt?(row: number, first: number, last: number): ArrayLike<number>
}

/** Nothing while the image or the volume is not in memory. */
export function voxelGridOf(place: string): VoxelGrid | undefined {
  const image = cache.getImage(place)
  return image ? gridOfImage(place, image) : gridOfVolume(place)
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
    ...(pixels && { rowAt: (row, first, last) => pixels.subarray(row * columns + first, row * columns + last + 1) }),
  }
}

function gridOfVolume(volumeId: string): VoxelGrid | undefined {
  const volume = cache.getVolume(volumeId)
  if (!volume?.voxelManager || !volume.imageData) return undefined
  const { voxelManager, imageData, dimensions } = volume
  return {
    size: dimensions as Vector3,
    imageId: imageLike(volumeId),
    toVoxel: (point) => imageData.worldToIndex(point as Types.Point3) as unknown as Vector3,
    valueAt: (i, j, k) => valueOfVoxel(voxelManager.getAtIJK(i, j, k)),
  }
}

import type { Vector3 } from '#shared/instance-record.ts'
import type { ImageId } from './image-id.ts'
import { planeOfImage, type ImagePlane } from './pixel-geometry.ts'

function distanceFromPlane({ origin, rowDirection: r, columnDirection: c }: ImagePlane, point: Vector3): number {
  const normal: Vector3 = [r[1] * c[2] - r[2] * c[1], r[2] * c[0] - r[0] * c[2], r[0] * c[1] - r[1] * c[0]]
  return Math.abs(normal.reduce((sum, part, axis) => sum + part * (point[axis as 0 | 1 | 2] - origin[axis as 0 | 1 | 2]), 0))
}

/** The image whose plane lies nearest to the point; the first of equally near ones. */
export function nearestImageIndex(imageIds: readonly ImageId[], point: Vector3): number | undefined {
  let nearest: number | undefined
  let least = Infinity
  for (const [index, imageId] of imageIds.entries()) {
    const plane = planeOfImage(imageId)
    const distance = plane ? distanceFromPlane(plane, point) : Infinity
    if (distance >= least) continue
    nearest = index
    least = distance
  }
  return nearest
}

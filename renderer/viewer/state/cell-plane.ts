/** The anatomical plane that a series was acquired in. */
import { getInstanceFrameCount, pickDisplayableInstances } from '#shared/instance-predicates.ts'
import type { InstanceRecord } from '#shared/instance-record.ts'
import type { Plane } from '../../imaging/index.ts'

export const PLANES: readonly Plane[] = ['axial', 'sagittal', 'coronal']

/** The plane nearest to an image's; nothing for one that lies halfway between two. */
export function acquisitionPlaneFromIop(cosines: readonly number[]): Plane | undefined {
  const [rx = NaN, ry = NaN, rz = NaN, cx = NaN, cy = NaN, cz = NaN] = cosines
  const alongNormal = { sagittal: ry * cz - rz * cy, coronal: rz * cx - rx * cz, axial: rx * cy - ry * cx }
  return PLANES.find((plane) => Math.abs(alongNormal[plane]) > Math.SQRT1_2 + 1e-6)
}

export function acquisitionPlaneFromInstances(instances: readonly InstanceRecord[]): Plane | undefined {
  for (const { imageOrientationPatient } of instances) {
    const plane = imageOrientationPatient && acquisitionPlaneFromIop(imageOrientationPatient)
    if (plane) return plane
  }
  return undefined
}

/** With fewer slices the other planes are a few stripes. */
const MIN_SLICES = 12
const SAME_DIRECTION = 1e-3

/** Whether the series is one block of parallel slices, from which other planes can be cut. */
export function hasOtherPlanes(instances: readonly InstanceRecord[]): boolean {
  const images = pickDisplayableInstances(instances)
  const orientation = images[0]?.imageOrientationPatient
  if (!orientation || images.length < MIN_SLICES) return false
  return images.every(
    (image) =>
      getInstanceFrameCount(image) === 1 &&
      image.imagePositionPatient !== undefined &&
      image.rows === images[0]?.rows &&
      image.columns === images[0]?.columns &&
      image.imageOrientationPatient?.every((part, axis) => Math.abs(part - orientation[axis]!) < SAME_DIRECTION),
  )
}

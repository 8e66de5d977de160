/** The anatomical plane that a series was acquired in. */
import type { InstanceRecord } from '#shared/instance-record.ts'

export const PLANES = ['axial', 'sagittal', 'coronal'] as const
export type Plane = (typeof PLANES)[number]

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

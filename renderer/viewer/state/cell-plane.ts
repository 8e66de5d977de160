/** Finds the anatomical plane in which a series was acquired, and whether other planes can be made from it. */
import { checkSeriesEligibility, type CheckedSeries } from '#shared/studies/volume-eligibility.ts'
import { hasUsableVolumeGeometry, planeNormalFromIop } from '#shared/geometry/slices/slice-plane.ts'
import { getInstanceFrameCount, pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { singleFrames } from '#shared/images/single-frames.ts'
import { rememberSteps } from '#shared/remember.ts'
import { someInSteps } from '#shared/steps.ts'
import type { Plane } from '../../imaging/index.ts'

export const PLANES: readonly Plane[] = ['axial', 'sagittal', 'coronal']

/** The anatomical plane that is nearest to that of the image. Undefined if the image lies halfway between two. */
export function acquisitionPlaneFromIop(cosines: readonly number[]): Plane | undefined {
  const [sagittal = 0, coronal = 0, axial = 0] = planeNormalFromIop(cosines) ?? []
  const alongNormal = { sagittal, coronal, axial }
  return PLANES.find((plane) => Math.abs(alongNormal[plane]) > Math.SQRT1_2 + 1e-6)
}

export function acquisitionPlaneFromInstances(instances: readonly InstanceRecord[]): Plane | undefined {
  for (const { imageOrientationPatient } of singleFrames(instances)) {
    const plane = imageOrientationPatient && acquisitionPlaneFromIop(imageOrientationPatient)
    if (plane) return plane
  }
  return undefined
}

const isUnplaced = (image: InstanceRecord) => getInstanceFrameCount(image) === 1 && !hasUsableVolumeGeometry(image)
export const hasUnplacedImages = rememberSteps((instances: readonly InstanceRecord[]) => someInSteps(pickDisplayableInstances(instances), isUnplaced))

export const canRebuildPlanes = (series: CheckedSeries): boolean => checkSeriesEligibility(series).ok && !hasUnplacedImages(series.instances)

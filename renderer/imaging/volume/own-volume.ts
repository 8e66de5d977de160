/**
 * A volume for one view alone, which may change its voxels. Its images are not kept: nothing else in the page shows them,
 * and together with the volume they would fill the memory of a small computer.
 */
import type { Types } from '@cornerstonejs/core'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { gatherVoxels } from '../voxels/gathered-voxels.ts'
import { correctTilt, type TiltCorrectionStatus } from '../voxels/tilt-correction.ts'
import { loadVolumeImages } from '../voxels/volume-images.ts'
import { cutIntoSlices, stackOf, type VolumeVoxels } from './build-volume.ts'

type OwnVolumeRequest = {
  readonly instances: readonly InstanceRecord[]
  readonly mostSlices?: number
  readonly correctGantryTilt?: boolean
}

type OwnVolume = VolumeVoxels & {
  readonly unreadableImages: number
  readonly isInverted: boolean
  readonly tiltCorrection: TiltCorrectionStatus
}

export async function buildOwnVolume(
  { instances, mostSlices, correctGantryTilt = false }: OwnVolumeRequest,
  signal: AbortSignal,
  onProgress: (done: number, total: number) => void,
): Promise<OwnVolume> {
  // Correcting the tilt needs all images at once, and takes about as long as loading them.
  const parts = correctGantryTilt ? 2 : 1
  const waiting: Types.IImage[] = []
  let gathered: ReturnType<typeof gatherVoxels> | undefined
  let isInverted = false
  const gather = (image: Types.IImage, index: number, count: number) => (gathered ??= gatherVoxels(count)).add(image, index)
  const images = await loadVolumeImages(instances, {
    signal,
    mostSlices,
    keepsImages: false,
    onProgress: (done, total) => onProgress(done, parts * total),
    onImage(image, index, count) {
      isInverted ||= image.invert
      if (correctGantryTilt) waiting[index] = image
      else gather(image, index, count)
    },
  })
  const count = images.length
  const corrected = correctGantryTilt
    ? await correctTilt(images.map((each, index) => ({ ...each, image: waiting[index] })), signal, (done) => onProgress(count + done, parts * count))
    : undefined
  if (corrected?.ok) {
    const { grid, voxels, angleDeg } = corrected
    const unreadableImages = count - Object.keys(waiting).length
    return { grid, voxels, slices: cutIntoSlices(voxels, grid.slices), unreadableImages, isInverted, tiltCorrection: { requested: true, applied: true, angleDeg } }
  }
  waiting.forEach((image, index) => gather(image, index, count))
  const stack = stackOf(images)
  const { grid } = stack
  const voxels = await gathered!.finish(stack, signal)
  return {
    grid, voxels, slices: cutIntoSlices(voxels, grid.slices), unreadableImages: gathered!.missing.size, isInverted,
    tiltCorrection: { requested: correctGantryTilt, applied: false, reason: corrected?.reason },
  }
}

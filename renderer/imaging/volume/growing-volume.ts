/** A volume that can be viewed while its images are still arriving. */
import type { Types } from '@cornerstonejs/core'
import type { Voxels, VoxelType } from '#shared/images/voxel-type.ts'
import { valuesOf } from '../voxels/series-values.ts'
import { gridOfSlices } from '../voxels/grid-of-slices.ts'
import { wayThrough, type VolumeImage } from '../voxels/volume-images.ts'
import type { VolumeVoxels } from './build-volume.ts'
import { noteVoxelsChanged, putVolume, type VolumeName } from './toolkit-volume.ts'

/** The least time between two pictures. More of them would slow the loading. */
const PICTURE_PAUSE_MS = 400

export type GrowingVolume = VolumeVoxels & {
  readonly volumeId: string
  readonly type: VoxelType
  add(image: Types.IImage): void
  /** Shows the images that arrived since the last picture. */
  finish(): void
}

/**
 * Begins a volume of which some images are there. Answers undefined where the images make no volume, which is reported
 * once all are there, where the one in the middle is missing, or where slices have to be blended to lie evenly.
 */
export function growVolume({ volumeId, space }: VolumeName, images: readonly VolumeImage[]): GrowingVolume | undefined {
  const stack = gridOfSlices(images.map(({ geometry }) => geometry))
  const there = images.flatMap(({ image }) => image ?? [])
  const [first] = there
  if (!stack || stack.places || !first) return undefined
  const { grid, order } = stack
  // The toolkit takes its first window from the image in the middle.
  if (!images[order[Math.floor(order.length / 2)]!]!.image) return undefined
  const imageIds = order.map((index) => images[index]!.imageId)
  const sliceOf = new Map(imageIds.map((imageId, slice) => [imageId, slice]))
  const { type } = valuesOf(there)
  putVolume({ volumeId, space, grid, type, like: first.imageId, seriesWay: wayThrough(images) }, imageIds)
  const slices: Voxels[] = []
  const arrived: number[] = []
  let toldAt = 0
  const finish = () => noteVoxelsChanged(volumeId, arrived.splice(0))
  const growing: GrowingVolume = {
    volumeId, grid, type, slices, finish,
    add(image) {
      const slice = sliceOf.get(image.imageId)!
      slices[slice] = image.getPixelData() as Voxels
      image.sharedCacheKey = volumeId
      arrived.push(slice)
      if (performance.now() - toldAt < PICTURE_PAUSE_MS) return
      toldAt = performance.now()
      finish()
    },
  }
  there.forEach(growing.add)
  return growing
}

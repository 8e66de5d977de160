/** Builds a volume, either from the images as they are or from voxels of its own. */
import { cache, type Types } from '@cornerstonejs/core'
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { typeOfVoxels, VOXEL_ARRAYS, type Voxels } from '#shared/images/voxel-type.ts'
import { checkSeriesEligibility } from '#shared/studies/volume-eligibility.ts'
import { loadImage } from '../files/image-loader.ts'
import { gatherVoxels } from '../voxels/gathered-voxels.ts'
import { giveWay } from '../voxels/give-way.ts'
import { gridOfSlices, type SliceStack } from '../voxels/grid-of-slices.ts'
import { makeRoomForImages } from '../voxels/image-room.ts'
import { valuesOf } from '../voxels/series-values.ts'
import { cacheVolume, type VolumeName, type VolumeSlice } from './toolkit-volume.ts'
import { MprGeometryError } from '../voxels/volume-errors.ts'
import { wayThrough, type VolumeImage } from '../voxels/volume-images.ts'

export type VolumeVoxels = {
  readonly grid: VolumeGrid
  /** The voxels of each slice, row after row. Slices may differ in their type. */
  readonly slices: readonly Voxels[]
  /**
   * The voxels of all slices behind each other. Only an own volume has them: its view may change them, or hand their
   * memory over to another thread.
   */
  readonly voxels?: Voxels
}

type VolumeRequest = VolumeName & {
  readonly images: readonly VolumeImage[]
  readonly signal: AbortSignal
}

const decodedOf = (images: readonly VolumeImage[]) => images.flatMap(({ image }) => image ?? [])

export function cutIntoSlices(voxels: Voxels, count: number): Voxels[] {
  const length = voxels.length / count
  return Array.from({ length: count }, (_, slice) => voxels.subarray(slice * length, (slice + 1) * length))
}

/**
 * The study list has judged the series by its records, which do not tell where the frames of a file lie. Now that this is
 * known, they are judged in the same way.
 */
function whyNoVolume(images: readonly VolumeImage[]): MprGeometryError {
  const instances = images.map(({ imageId, geometry: { ipp, iop, ...size } }) =>
    ({ filePath: imageId, hasPixelData: true, imagePositionPatient: ipp, imageOrientationPatient: iop, ...size }) as InstanceRecord)
  const eligibility = checkSeriesEligibility({ modality: 'MR', instances })
  return new MprGeometryError(eligibility.ok ? 'inconsistent_geometry' : eligibility.code)
}

/** The grid of the images, and their order from the first slice to the last. */
export function stackOf(images: readonly VolumeImage[]) {
  const stack = gridOfSlices(images.map(({ geometry }) => geometry))
  if (!stack) throw whyNoVolume(images)
  return stack
}

/** The images may be in any order: one of them only tells what else there is to know of the volume. */
export async function buildFromVoxels(
  { volumeId, space, images, signal }: VolumeRequest,
  { grid, voxels }: { readonly grid: VolumeGrid; readonly voxels: Voxels },
): Promise<VolumeVoxels> {
  const slices = cutIntoSlices(voxels, grid.slices)
  const like = images.find(({ image }) => image)!.imageId
  await cacheVolume({ volumeId, space, grid, slices: slices.map((slice) => ({ voxels: slice })), type: typeOfVoxels(voxels), like, seriesWay: wayThrough(images) }, signal)
  return { grid, slices }
}

/** Slices that do not lie evenly are blended into some that do. The images are shown by cells, too, so they stay as they are. */
async function buildSpread(request: VolumeRequest, stack: SliceStack): Promise<VolumeVoxels> {
  const { images, signal } = request
  const { byteLength } = decodedOf(images)[0]!.getPixelData()
  makeRoomForImages(byteLength * images.length)
  const gathered = gatherVoxels(images.length)
  for (const [index, { image }] of images.entries()) {
    if (image) gathered.add(image, index)
    await giveWay(signal)
  }
  return buildFromVoxels(request, { grid: stack.grid, voxels: await gathered.finish(stack, signal) })
}

/** Uses the voxels of the images themselves where it can. Only an image that is missing gets blank ones. */
export async function buildFromImages(request: VolumeRequest): Promise<VolumeVoxels> {
  const { volumeId, space, signal } = request
  const stack = stackOf(request.images)
  if (stack.places) return buildSpread(request, stack)
  const { grid, order } = stack
  const images = order.map((index) => request.images[index]!)
  const decoded = decodedOf(images)
  const { type, black } = valuesOf(decoded)
  const [first] = decoded as [Types.IImage]
  const blank = new VOXEL_ARRAYS[type](first.getPixelData().length).fill(black)
  // Other cells may have pushed images out of the cache while the last ones arrived.
  for (const { imageId } of decoded) if (!cache.getImage(imageId)) await loadImage(imageId)
  const slices = images.map(({ imageId, image }): VolumeSlice => (image ? { imageId } : { voxels: blank }))
  await cacheVolume({ volumeId, space, grid, slices, type, like: first.imageId, seriesWay: wayThrough(request.images) }, signal)
  return { grid, slices: images.map(({ image }) => (image ? (image.getPixelData() as Voxels) : blank)) }
}

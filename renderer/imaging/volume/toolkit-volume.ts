/**
 * Volumes as the toolkit draws them: a list of images in its cache, a grid, and a texture on the graphics card.
 *
 * The toolkit drops no image that a volume uses, but it blackens them all when it destroys the volume.
 */
import { cache, Enums, imageLoader, ImageVolume, utilities, type Types } from '@cornerstonejs/core'
import { metaData } from '@cornerstonejs/metadata'
import { along } from '#shared/geometry/vectors.ts'
import type { Voxels, VoxelType } from '#shared/images/voxel-type.ts'
import { rangeOf } from '../decoding/grey-values.ts'
import { headerOfImage } from '../headers/image-header.ts'
import type { ImageId } from '../headers/image-id.ts'
import type { VolumeDetails } from '../measure/target.ts'
import { giveWay } from '../voxels/give-way.ts'
import { SegmentationCacheError } from '../voxels/volume-errors.ts'
import { fillBitByBit, textureOf } from './voxel-texture.ts'

/** A slice has voxels of its own, or those of an image that is already in the cache. */
export type VolumeSlice = { readonly voxels: Voxels } | { readonly imageId: ImageId }

export type VolumeName = {
  readonly volumeId: string
  /** Volumes that may take each other's place have one space, so that the next one shows what was drawn on the last. */
  readonly space: string
}

type Content = VolumeDetails & VolumeName & {
  readonly slices: readonly VolumeSlice[]
  /** A type that holds the values of every slice. */
  readonly type: VoxelType
}

const { MetadataModules } = Enums
const { genericMetadataProvider } = utilities

/** What the toolkit has to be told of voxels that belong to no file. */
const TOLD = [MetadataModules.IMAGE_PLANE, MetadataModules.IMAGE_PIXEL, MetadataModules.GENERAL_SERIES, MetadataModules.VOI_LUT]

const ownSliceId = (volumeId: string, slice: number): ImageId => `${volumeId}_slice_${slice}`

/** Puts voxels that belong to no file into the cache as an image. */
function cacheOwnSlice({ volumeId, grid, like }: Content, slice: number, voxels: Voxels): ImageId {
  const id = ownSliceId(volumeId, slice)
  const { columns, rows, origin, spacing, direction: [alongRow, alongColumn, normal] } = grid
  const image = imageLoader.createAndCacheLocalImage(id, {
    scalarData: voxels,
    dimensions: [columns, rows],
    spacing: [spacing[0], spacing[1]],
    origin: [...along(origin, [slice * spacing[2], normal])],
    direction: [...alongRow, ...alongColumn] as unknown as Types.Mat3,
    frameOfReferenceUID: metaData.get(MetadataModules.IMAGE_PLANE, like)?.frameOfReferenceUID,
    // The cache must not drop the image from its first moment on.
    onCacheAdd: (added) => (added.sharedCacheKey = volumeId),
  })
  const original = cache.getImage(like)
  image.preScale = { enabled: true, scaled: true, scalingParameters: original?.preScale?.scalingParameters }
  image.invert = original?.invert === true
  // The toolkit takes a first voxel that is no number for the least and the greatest value.
  if (Number.isNaN(image.minPixelValue)) [image.minPixelValue, image.maxPixelValue] = rangeOf(voxels)
  for (const type of [MetadataModules.GENERAL_SERIES, MetadataModules.VOI_LUT]) {
    genericMetadataProvider.add(id, { type, metadata: metaData.get(type, like) })
  }
  return id
}

/** Makes a volume of images that may still be loading. Their slices are blank until they arrive. */
export function putVolume({ volumeId, space, grid, type, like, seriesWay }: Omit<Content, 'slices'>, imageIds: ImageId[]): void {
  const metadata = utilities.makeVolumeMetadata([like])
  const volume = new ImageVolume({
    volumeId,
    metadata: {
      ...metadata,
      // The toolkit shows a drawing in all volumes of its frame of reference, which all series of an exam may share.
      FrameOfReferenceUID: space,
      ImageOrientationPatient: grid.direction.slice(0, 2).flat(),
      PixelSpacing: [grid.spacing[1], grid.spacing[0]],
      Columns: grid.columns,
      Rows: grid.rows,
    },
    dimensions: [grid.columns, grid.rows, grid.slices],
    spacing: [...grid.spacing],
    origin: [...grid.origin],
    direction: grid.direction.flat() as Types.Mat3,
    dataType: type,
    imageIds,
    // The toolkit takes the first window from one of these cached images. Without them it would load an image once more.
    referencedImageIds: imageIds,
    additionalDetails: { like, grid, seriesWay } satisfies VolumeDetails,
    numberOfComponents: cache.getImage(like)?.numberOfComponents ?? 1,
  } as never)
  volume.isPreScaled = true
  fillBitByBit(volume)
  cache.putVolumeSync(volumeId, volume)
  volume.invalidate()
}

/** Replaces images of a volume that is already on screen. The volume finds its voxels through this same list. */
function changeVolume(volume: Types.IImageVolume, imageIds: readonly ImageId[]): void {
  const changed = [...imageIds.keys()].filter((slice) => imageIds[slice] !== volume.imageIds[slice])
  const own = volume.imageIds
  own.splice(0, own.length, ...imageIds)
  volume.imageIds = own
  noteVoxelsChanged(volume.volumeId, changed)
}

/**
 * All images of files must be in the cache. If part of the volume was shown before, that volume is completed and keeps
 * its type.
 */
export async function cacheVolume(content: Content, signal: AbortSignal): Promise<void> {
  const { volumeId, slices } = content
  const imageIds: ImageId[] = []
  try {
    for (const [index, slice] of slices.entries()) {
      if ('voxels' in slice) await giveWay(signal)
      imageIds.push('voxels' in slice ? cacheOwnSlice(content, index, slice.voxels) : slice.imageId)
    }
    if (!imageIds.every((imageId) => cache.getImage(imageId))) throw new SegmentationCacheError()
    const begun = cache.getVolume(volumeId)
    if (begun) changeVolume(begun, imageIds)
    else putVolume(content, imageIds)
    for (const imageId of imageIds) cache.getImage(imageId)!.sharedCacheKey = volumeId
  } catch (error) {
    dropImages(volumeId, imageIds)
    throw error
  }
}

function dropImages(volumeId: string, imageIds: readonly ImageId[]): void {
  for (const [slice, imageId] of imageIds.entries()) {
    const image = cache.getImage(imageId)
    // The volume that takes the place of this one may need the image, too.
    if (!image || (image.sharedCacheKey ?? volumeId) !== volumeId) continue
    image.sharedCacheKey = undefined
    const isOwn = imageId === ownSliceId(volumeId, slice)
    // The source of the image may have been closed while the volume still needed it.
    if (isOwn || !headerOfImage(imageId)) cache.removeImageLoadObject(imageId, { force: true })
    if (isOwn) for (const type of TOLD) genericMetadataProvider.addRaw(imageId, { type, metadata: undefined as never })
  }
}

/** Removes the volume from memory. No viewport may show it any more. The images of files stay as they are. */
export function dropVolume(volumeId: string): void {
  const volume = cache.getVolume(volumeId)
  if (!volume) return
  const { imageIds } = volume
  textureOf(volume).destroyTexture()
  cache.removeVolumeLoadObject(volumeId)
  dropImages(volumeId, imageIds)
}

/**
 * Must be called after voxels were written or have arrived. Sends their slices to the graphics card and draws all views
 * of the volume again.
 */
export function noteVoxelsChanged(volumeId: string, slices?: Iterable<number>): void {
  const volume = cache.getVolume(volumeId)
  if (!volume) return
  for (const slice of slices ?? volume.imageIds.keys()) textureOf(volume).setUpdatedFrame(slice)
}

/**
 * Settles once the volume is completely drawn in its viewports, so that nobody sees half of it. Answers false when the
 * volume has ended meanwhile.
 */
export async function untilVolumeDrawn(volumeId: string): Promise<boolean> {
  const volume = cache.getVolume(volumeId)
  if (volume) await textureOf(volume).untilFilled()
  return cache.getVolume(volumeId) !== undefined
}

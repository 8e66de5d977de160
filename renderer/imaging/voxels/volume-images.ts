/** The decoded images of a series, each with its place in the patient. */
import { cache, type Types } from '@cornerstonejs/core'
import { estimateVolumeBytes } from '#shared/studies/series-eligibility.ts'
import { hasUsableVolumeGeometry } from '#shared/geometry/slices/slice-plane.ts'
import type { SliceGeometry } from '#shared/geometry/slices/tilt-plan.ts'
import { getInstanceFrameCount, pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { imageIdsForInstance, imageIdsOfInstance } from '../files/image-ids.ts'
import { isImageLoaded, loadImage } from '../files/image-loader.ts'
import type { ImageId } from '../headers/image-id.ts'
import { isPlacedInPatient, pixelSpacingOfImage, planeOfImage } from '../headers/pixel-geometry.ts'
import { makeRoomForImages } from './image-room.ts'
import { MprGeometryError } from './volume-errors.ts'

export type VolumeImage = {
  readonly imageId: ImageId
  readonly geometry: SliceGeometry
  /** Absent where the file cannot be read or decoded. */
  readonly image?: Types.IImage
}

type Loading = {
  readonly signal: AbortSignal
  onProgress(loaded: number, total: number): void
  /** Once the middle of the series is there, if by then the places of all are known. */
  onMiddle?(images: readonly VolumeImage[]): void
  /** Each. */
  onImage?(image: Types.IImage): void
}

/** More do not make it faster: the page's own thread is busy by then. */
const CONCURRENT_LOADS = 4
/** The most voxels that graphics cards take along one side of a volume. With more, it would be plain grey. */
const MOST_SLICES = 2048
/** One damaged file does not cost the volume; a source that fails does. */
const MOST_UNREADABLE = 0.1

/** The records hold the place of single images, the files those of their frames. */
function geometryOf(instance: InstanceRecord, imageId: ImageId): SliceGeometry | undefined {
  const { imagePositionPatient: ipp, imageOrientationPatient: iop, pixelSpacing, rows, columns } = instance
  if (!rows || !columns) return undefined
  if (getInstanceFrameCount(instance) === 1) return ipp && iop && pixelSpacing && { ipp, iop, pixelSpacing, rows, columns }
  const plane = isPlacedInPatient(imageId) ? planeOfImage(imageId) : undefined
  const spacing = pixelSpacingOfImage(imageId)
  return plane && spacing && { ipp: plane.origin, iop: [...plane.rowDirection, ...plane.columnDirection], pixelSpacing: spacing, rows, columns }
}

/** Calls `work` for each item from the last to the first, a few at a time; the first failure ends it. */
async function inTurns<T>(left: T[], signal: AbortSignal, work: (item: T) => Promise<void>): Promise<void> {
  const takeTurns = async () => {
    while (left.length > 0) {
      signal.throwIfAborted()
      await work(left.pop()!).catch((error: unknown) => {
        left.length = 0
        throw error
      })
    }
  }
  const turns = await Promise.allSettled(Array.from({ length: CONCURRENT_LOADS }, takeTurns))
  for (const turn of turns) if (turn.status === 'rejected') throw turn.reason
}

type Frame = { readonly instance: InstanceRecord; readonly imageId: ImageId }

function framesOf(instances: readonly InstanceRecord[]): readonly Frame[] {
  const displayable = pickDisplayableInstances(instances)
  const isPlaceless = (instance: InstanceRecord) => getInstanceFrameCount(instance) === 1 && !hasUsableVolumeGeometry(instance)
  if (displayable.some(isPlaceless)) throw new MprGeometryError()
  const frames = displayable.flatMap((instance) => imageIdsOfInstance(instance).map((imageId) => ({ instance, imageId })))
  // Where there are so many, they lie so close that every second one tells as much.
  const step = Math.ceil(frames.length / MOST_SLICES)
  return frames.filter((_, place) => place % step === 0)
}

function makeRoomFor(frames: readonly Frame[], like: Types.IImage): void {
  const bytes = Math.max(like.sizeInBytes, estimateVolumeBytes(frames.map(({ instance }) => instance), 1))
  const movable = frames.filter(({ imageId }) => !cache.getImage(imageId)?.sharedCacheKey)
  const missing = movable.filter(({ imageId }) => !isImageLoaded(imageId))
  makeRoomForImages(movable.length * bytes, missing.length * bytes)
}

export async function loadVolumeImages(
  instances: readonly InstanceRecord[],
  { signal, onProgress, onMiddle, onImage }: Loading,
): Promise<readonly VolumeImage[]> {
  const frames = framesOf(instances)
  const images = new Map<ImageId, Types.IImage>()
  const failures: unknown[] = []
  const load = async ({ instance, imageId }: Frame) => {
    try {
      await imageIdsForInstance(instance)
      const image = await loadImage(imageId)
      images.set(imageId, image)
      onImage?.(image)
    } catch (error) {
      failures.push(error)
      if (failures.length > frames.length * MOST_UNREADABLE) throw failures[0]
    }
    onProgress(images.size + failures.length, frames.length)
  }
  // What is seen first lies between the two in the middle.
  const middle = Math.max(0, Math.floor(frames.length / 2) - 1)
  const left = [...frames.toSpliced(middle, 2).toReversed(), ...frames.slice(middle, middle + 2)]
  while (images.size < 2 && left.length > 0) {
    signal.throwIfAborted()
    await load(left.pop()!)
  }
  const [first] = images.values()
  if (!first) throw new MprGeometryError()
  makeRoomFor(frames, first)
  const placed = frames.flatMap(({ instance, imageId }) => {
    const geometry = geometryOf(instance, imageId)
    return geometry ? { imageId, geometry, image: images.get(imageId) } : []
  })
  if (placed.length === frames.length) onMiddle?.(placed)
  await inTurns(left, signal, load)
  return frames.map(({ instance, imageId }) => {
    const geometry = geometryOf(instance, imageId)
    if (!geometry) throw new MprGeometryError()
    return { imageId, geometry, image: images.get(imageId) }
  })
}

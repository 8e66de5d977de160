/** Loads the decoded images of a series, each with its position in the patient. */
import { cache, type Types } from '@cornerstonejs/core'
import { estimateVolumeBytes } from '#shared/studies/volume-eligibility.ts'
import { hasUsableVolumeGeometry } from '#shared/geometry/slices/slice-plane.ts'
import { minus } from '#shared/geometry/vectors.ts'
import type { SliceGeometry } from '#shared/geometry/slices/tilt-plan.ts'
import { getInstanceFrameCount, pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { singleFrames } from '#shared/images/single-frames.ts'
import { imageIdsForInstance, imageIdsOfInstance } from '../files/image-ids.ts'
import { isImageLoaded, loadImage, takeImage } from '../files/image-loader.ts'
import { numbersOf } from '../headers/header-values.ts'
import { headerOfImage } from '../headers/image-header.ts'
import type { ImageId } from '../headers/image-id.ts'
import { isPlacedInPatient, pixelSpacingOfImage, planeOfImage } from '../headers/pixel-geometry.ts'
import { makeRoomForImages } from './image-room.ts'
import { MprGeometryError } from './volume-errors.ts'

export type VolumeImage = {
  readonly imageId: ImageId
  readonly geometry: SliceGeometry
  /** Absent where the file cannot be read or decoded, and where images are not kept. */
  readonly image?: Types.IImage
}

/** Leads from the first image to the last. */
export const wayThrough = (images: readonly VolumeImage[]) => minus(images.at(-1)!.geometry.ipp, images[0]!.geometry.ipp)

type Loading = {
  readonly signal: AbortSignal
  onProgress(loaded: number, total: number): void
  /** Called once the middle of the series is loaded, if the positions of all images are known by then. */
  onMiddle?(images: readonly VolumeImage[]): void
  /** Called for each image that has been loaded, with its index in the series. */
  onImage?(image: Types.IImage, index: number, count: number): void
  /** Of a longer series only every second image is loaded, or every third, and so on. */
  readonly mostSlices?: number
  /** False where `onImage` takes all that is needed of an image. */
  readonly keepsImages?: boolean
}

/** More loads at once are not faster, since the page's own thread is busy by then. */
const CONCURRENT_LOADS = 4
/** Graphics cards take no more slices than this in one volume. With more, the volume would be plain grey. */
const MOST_SLICES = 2048

const stepFor = (count: number, most: number) => Math.max(1, Math.ceil(count / Math.min(most, MOST_SLICES)))

/** How many slices a volume has if it may have at most so many. */
export const slicesWithin = (count: number, most = MOST_SLICES): number => (most < 1 ? 0 : Math.ceil(count / stepFor(count, most)))

/** A volume may lack this share of its images. With more failures the source itself is at fault, and the load fails. */
const MOST_UNREADABLE = 0.1

/**
 * The record of a file tells where its images lie. Where only a DICOMDIR has told of the file so far, the header does, and
 * where the file describes its frames at such length that the record leaves them out.
 */
function geometryOf(instance: InstanceRecord, imageId: ImageId): SliceGeometry | undefined {
  if (getInstanceFrameCount(instance) === 1 && !instance.isUnread) {
    const { imagePositionPatient: ipp, imageOrientationPatient: iop, pixelSpacing, rows, columns } = instance
    return ipp && iop && pixelSpacing && rows && columns ? { ipp, iop, pixelSpacing, rows, columns } : undefined
  }
  const [rows, columns] = ['Rows', 'Columns'].map((side) => numbersOf(headerOfImage(imageId)?.[side])[0])
  const plane = isPlacedInPatient(imageId) ? planeOfImage(imageId) : undefined
  const pixelSpacing = pixelSpacingOfImage(imageId)
  if (!plane || !pixelSpacing || !rows || !columns) return undefined
  return { ipp: plane.origin, iop: [...plane.rowDirection, ...plane.columnDirection], pixelSpacing, rows, columns }
}

/** Calls `work` for each item from the last to the first, a few at a time. The first failure ends it. */
async function forEachConcurrently<T>(left: T[], signal: AbortSignal, work: (item: T) => Promise<void>): Promise<void> {
  const takeNext = async () => {
    while (left.length > 0) {
      signal.throwIfAborted()
      await work(left.pop()!).catch((error: unknown) => {
        left.length = 0
        throw error
      })
    }
  }
  const endings = await Promise.allSettled(Array.from({ length: CONCURRENT_LOADS }, takeNext))
  for (const ending of endings) if (ending.status === 'rejected') throw ending.reason
}

type Frame = { readonly instance: InstanceRecord; readonly imageId: ImageId; readonly index: number }

function framesOf(instances: readonly InstanceRecord[], mostSlices = MOST_SLICES): readonly Frame[] {
  const images = singleFrames(pickDisplayableInstances(instances))
  const isPlaceless = (instance: InstanceRecord) =>
    !instance.isUnread && getInstanceFrameCount(instance) === 1 && !hasUsableVolumeGeometry(instance)
  if (images.some(isPlaceless)) throw new MprGeometryError()
  const frames = images.flatMap((instance) => imageIdsOfInstance(instance).map((imageId) => ({ instance, imageId })))
  // So many slices lie so close together that every second or third one tells as much.
  const step = stepFor(frames.length, mostSlices)
  return frames.filter((_, index) => index % step === 0).map((frame, index) => ({ ...frame, index }))
}

function makeRoomFor(frames: readonly Frame[], like: Types.IImage): void {
  const bytes = Math.max(like.sizeInBytes, estimateVolumeBytes(frames.map(({ instance }) => instance), 1))
  const movable = frames.filter(({ imageId }) => !cache.getImage(imageId)?.sharedCacheKey)
  const missing = movable.filter(({ imageId }) => !isImageLoaded(imageId))
  makeRoomForImages(movable.length * bytes, missing.length * bytes)
}

export async function loadVolumeImages(
  instances: readonly InstanceRecord[],
  { signal, onProgress, onMiddle, onImage, mostSlices, keepsImages = true }: Loading,
): Promise<readonly VolumeImage[]> {
  const frames = framesOf(instances, mostSlices)
  const images = new Map<ImageId, Types.IImage>()
  const loaded = new Set<ImageId>()
  const failures: unknown[] = []
  const load = async ({ instance, imageId, index }: Frame) => {
    try {
      await imageIdsForInstance(instance)
      const image = await (keepsImages ? loadImage : takeImage)(imageId)
      if (keepsImages) images.set(imageId, image)
      onImage?.(image, index, frames.length)
      loaded.add(imageId)
    } catch (error) {
      failures.push(error)
      if (failures.length > frames.length * MOST_UNREADABLE) throw failures[0]
    }
    onProgress(loaded.size + failures.length, frames.length)
  }
  // The view opens between the two images in the middle, so these are loaded first.
  const middle = Math.max(0, Math.floor(frames.length / 2) - 1)
  const left = [...frames.toSpliced(middle, 2).toReversed(), ...frames.slice(middle, middle + 2)]
  while (loaded.size < 2 && left.length > 0) {
    signal.throwIfAborted()
    await load(left.pop()!)
  }
  if (loaded.size === 0) throw new MprGeometryError()
  const [first] = images.values()
  if (first) makeRoomFor(frames, first)
  const placed = frames.flatMap(({ instance, imageId }) => {
    const geometry = geometryOf(instance, imageId)
    return geometry ? { imageId, geometry, image: images.get(imageId) } : []
  })
  if (placed.length === frames.length) onMiddle?.(placed)
  await forEachConcurrently(left, signal, load)
  return frames.map(({ instance, imageId }) => {
    const geometry = geometryOf(instance, imageId)
    if (!geometry) throw new MprGeometryError()
    return { imageId, geometry, image: images.get(imageId) }
  })
}

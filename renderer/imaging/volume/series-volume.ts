/**
 * A series as one volume, for planes other than the acquired one. The volume has no voxels of its own: it draws from
 * the decoded images that the stack shows too.
 */
import { BaseVolumeViewport, cache, Enums, eventTarget, getRenderingEngines, volumeLoader } from '@cornerstonejs/core'
import { getInstanceFrameCount, pickDisplayableInstances } from '#shared/instance-predicates.ts'
import type { InstanceRecord } from '#shared/instance-record.ts'
import type { ImageId } from '../headers/image-id.ts'
import { imageIdsForInstance } from '../files/image-ids.ts'
import { loadImage } from '../files/image-loader.ts'
import { noteIssue } from '../files/issue-tallies.ts'
import { ensureImagingInitialized } from '../engine/set-up.ts'

export type MprVolumeRequest = {
  readonly seriesInstanceUID: string
  readonly instances: readonly InstanceRecord[]
  readonly signal?: AbortSignal
  readonly onProgress?: (loaded: number, total: number) => void
}

export class MprVolumeLoadCancelledError extends Error {
  override name = 'MprVolumeLoadCancelledError'
  override message = 'MPR volume load cancelled'
}
/** The decoded images do not fit into memory together. */
export class SegmentationCacheError extends Error {
  override name = 'SegmentationCacheError'
}
class MprGeometryError extends Error {
  override name = 'MprGeometryError'
  override message = 'Series lacks usable slice geometry for volume build'
}

const CONCURRENT_LOADS = 4

const volumeIdOf = (seriesInstanceUID: string) => `mpr-volume-${seriesInstanceUID}`
/** Settled once every image is in the volume. */
const filled = new Map<string, Promise<void>>()

/** What is there already is used again. */
export async function loadMprVolume(request: MprVolumeRequest): Promise<{ readonly volumeId: string }> {
  await ensureImagingInitialized()
  const volumeId = volumeIdOf(request.seriesInstanceUID)
  await (filled.get(volumeId) ?? buildVolume(volumeId, request))
  return { volumeId }
}

async function buildVolume(volumeId: string, { seriesInstanceUID, instances, signal, onProgress }: MprVolumeRequest): Promise<void> {
  const images = pickDisplayableInstances(instances)
  if (images.length === 0 || !images.every(hasGeometry)) throw new MprGeometryError()
  try {
    const imageIds = (await mapInTurns(images, imageIdsForInstance, signal)).flat()
    let loaded = 0
    await mapInTurns(
      imageIds,
      async (imageId) => {
        const image = await loadImage(imageId)
        if (image.sizeInBytes * imageIds.length > cache.getMaxCacheSize()) throw new SegmentationCacheError()
        onProgress?.(++loaded, imageIds.length)
      },
      signal,
    )
    let filling = filled.get(volumeId)
    if (!filling) filled.set(volumeId, (filling = fillVolume(volumeId, imageIds)))
    await filling
  } catch (error) {
    releaseMprVolume(seriesInstanceUID)
    const isExpected = error instanceof MprVolumeLoadCancelledError || error instanceof SegmentationCacheError
    if (!isExpected) noteIssue('volume_build_failed', { seriesUID: seriesInstanceUID })
    throw error
  }
}

function hasGeometry(instance: InstanceRecord): boolean {
  if (getInstanceFrameCount(instance) > 1) return true
  const { imagePositionPatient: position, imageOrientationPatient: orientation } = instance
  return [position, orientation].every((numbers) => numbers?.every(Number.isFinite))
}

async function fillVolume(volumeId: string, imageIds: readonly ImageId[]): Promise<void> {
  const volume = await volumeLoader.createAndCacheVolume(volumeId, { imageIds: [...imageIds] })
  await new Promise<void>((resolve) => {
    const complete = (event: Event) => {
      if ((event as CustomEvent<{ volumeId: string }>).detail.volumeId !== volumeId) return
      eventTarget.removeEventListener(Enums.Events.IMAGE_VOLUME_LOADING_COMPLETED, complete)
      resolve()
    }
    eventTarget.addEventListener(Enums.Events.IMAGE_VOLUME_LOADING_COMPLETED, complete)
    volume.load()
  })
}

/** Frees a volume that no viewport shows any more, and its texture. */
export function releaseMprVolume(seriesInstanceUID: string): void {
  const volumeId = volumeIdOf(seriesInstanceUID)
  const viewports = getRenderingEngines()?.flatMap((engine) => engine.getViewports()) ?? []
  if (viewports.some((viewport) => viewport instanceof BaseVolumeViewport && viewport.hasVolumeId(volumeId))) return
  filled.delete(volumeId)
  const voxels = cache.getVolume(volumeId)?.voxelManager
  if (!voxels) return
  // The voxels are those of the stack's images, which the toolkit would blacken.
  voxels.clear = () => {}
  cache.removeVolumeLoadObject(volumeId)
}

async function mapInTurns<T, R>(items: readonly T[], work: (item: T) => Promise<R>, signal?: AbortSignal): Promise<R[]> {
  const results: R[] = []
  let next = 0
  const takeTurns = async () => {
    while (next < items.length) {
      if (signal?.aborted) throw new MprVolumeLoadCancelledError()
      const index = next++
      results[index] = await work(items[index]!)
    }
  }
  await Promise.all(Array.from({ length: CONCURRENT_LOADS }, takeTurns))
  return results
}

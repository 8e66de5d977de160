/**
 * Files by the ids under which the imaging toolkit knows them. An id can be had without reading the file; the
 * bytes are read when an image or its header is first needed, and again after they were given back.
 */
import { cache } from '@cornerstonejs/core'
import { Enums, metaData as toolkitMetadata, utilities } from '@cornerstonejs/metadata'
import { getInstanceFrameCount } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { parseDicomLimitCode } from '#shared/settings/limits.ts'
import { isOpticalReadAborted, OPTICAL_READ_ABORTED } from '#shared/errors/read-aborted.ts'
import { UnreadableImageError } from '../decoding/unreadable-image.ts'
import { numbersOf, type ImageHeader } from '../headers/header-values.ts'
import type { ImageId } from '../headers/image-id.ts'
import { withoutDeflation } from './deflated-file.ts'
import { takeApart, type StoredPixels } from './file-parts.ts'
import { noteIssue } from './issue-tallies.ts'
import type { OverlayPlane } from './overlay-planes.ts'
import { frameReader, type FrameReader } from './stored-frames.ts'

const { MetadataModules } = Enums

/** How many recently shown series keep their bytes and pixels. */
const RECENT_SERIES_WINDOW = 4

type DicomFile = {
  /** Counted: a path may stand for another file in the next source. */
  readonly source: number
  readonly path: string
  readonly seriesUID: string
  readonly id: ImageId
  frameIds: readonly ImageId[]
  overlays: readonly OverlayPlane[]
  /** Under way or done: the toolkit holds the header. The pixels stay here until they are decoded. */
  read?: Promise<FilePixels | undefined>
}

type FilePixels = StoredPixels & { readonly frame: FrameReader }

const filesByPath = new Map<string, DicomFile>()
/** Also files of earlier sources, until they are released. */
const filesById = new Map<ImageId, DicomFile>()
/** Least recently shown first. */
let recentSeries: readonly string[] = []
let lastFileNumber = -1
let openSource = 0
/** Reads that began under an older token are dropped when they return. */
let opticalReadToken = 0

function frameIdsOf(fileId: ImageId, frameCount: number): ImageId[] {
  return Array.from({ length: frameCount }, (_, frame) => (frame === 0 ? fileId : `${fileId}&frame=${frame + 1}`))
}

function fileOf(instance: InstanceRecord): DicomFile {
  let file = filesByPath.get(instance.filePath)
  if (!file) {
    const id = `dicomfile:${++lastFileNumber}`
    file = { source: openSource, path: instance.filePath, seriesUID: instance.seriesInstanceUID ?? '', id, frameIds: [id], overlays: [] }
    filesByPath.set(file.path, file)
    filesById.set(id, file)
  }
  const frameCount = getInstanceFrameCount(instance)
  if (frameCount !== file.frameIds.length) file.frameIds = frameIdsOf(file.id, frameCount)
  return file
}

const fileIdOf = (imageId: ImageId): ImageId => imageId.split('&', 1)[0]!

/** All phases of a series share its UID. */
export const seriesOfImage = (imageId: ImageId): string | undefined => filesById.get(fileIdOf(imageId))?.seriesUID

/** The same for all frames of a file. */
export const overlaysOfImage = (imageId: ImageId): readonly OverlayPlane[] => filesById.get(fileIdOf(imageId))?.overlays ?? []

/** The toolkit would make up ids of its own, one for each frame that a damaged header claims, be it billions. */
export function tellFrameIdsToToolkit(): void {
  const provider = (_next: unknown, imageId: ImageId) => new Set(filesById.get(fileIdOf(imageId))?.frameIds ?? [imageId])
  toolkitMetadata.addTypedProvider(MetadataModules.FRAME_IMAGE_IDS, provider as never, { priority: 10_000 })
}

/** Counted from 0. */
export const frameIndexOf = (imageId: ImageId): number => Number(imageId.split('&frame=', 2)[1] ?? 1) - 1

async function readBytes(file: DicomFile): Promise<Uint8Array> {
  const generation = opticalReadToken
  const context = file.seriesUID ? { generation, seriesUID: file.seriesUID } : { generation }
  const bytes = await vexa.readFile(file.path, context).catch((error: unknown) => {
    if (!isOpticalReadAborted(error)) noteIssue('slice_read_failed', context)
    throw error
  })
  if (generation !== opticalReadToken) throw new Error(OPTICAL_READ_ABORTED)
  return bytes
}

const recordOf = (file: DicomFile) => toolkitMetadata.get(MetadataModules.NATURALIZED, file.id) as ImageHeader | undefined

const frameCountOf = (header: ImageHeader) => numbersOf(header.NumberOfFrames)[0] || 1

async function takeIn(file: DicomFile, bytes: Uint8Array): Promise<FilePixels | undefined> {
  const { header, pixels, overlays } = takeApart(await withoutDeflation(bytes))
  if (file.overlays.length === 0) file.overlays = overlays
  // After only the pixels had been given back the header stays in place, since somebody may be drawing with it.
  if (!recordOf(file)) await utilities.addDicomPart10Instance(file.id, header)
  const frame = pixels && frameReader(pixels, frameCountOf(recordOf(file)!))
  // Its source may have been closed meanwhile.
  if (!filesById.has(file.id)) release(file)
  return frame && { ...pixels, frame }
}

async function read(file: DicomFile): Promise<FilePixels | undefined> {
  const bytes = await readBytes(file)
  return takeIn(file, bytes).catch((error: unknown) => {
    throw parseDicomLimitCode(error) ? error : new UnreadableImageError('damaged', error)
  })
}

/** The stored pixels of the image's file, once the toolkit holds its header. */
export function readPixels(imageId: ImageId): Promise<FilePixels | undefined> {
  const file = filesById.get(fileIdOf(imageId))
  if (!file) return Promise.reject(new Error(`No file behind image ${imageId}`))
  if (!file.read) {
    const reading = read(file)
    file.read = reading
    reading.catch(() => {
      if (file.read === reading) file.read = undefined
    })
  }
  return file.read
}

/** What has been decoded needs its stored pixels no more; they may be read again. Other frames of the file still do. */
export function dropStoredPixels(imageId: ImageId, withOtherFrames = false): void {
  const file = filesById.get(fileIdOf(imageId))
  const header = file && recordOf(file)
  if (header && (withOtherFrames || frameCountOf(header) === 1)) file.read = undefined
}

/** One id for each frame, known without reading the file. */
export function imageIdsOfInstance(instance: InstanceRecord): readonly ImageId[] {
  return fileOf(instance).frameIds
}

/** The same ids, once the file has been read and the toolkit can answer for its header. */
export async function imageIdsForInstance(instance: InstanceRecord): Promise<readonly ImageId[]> {
  const file = fileOf(instance)
  if (!recordOf(file)) await readPixels(file.id)
  return file.frameIds
}

/** Gives the file's bytes and decoded frames back. Its ids stay good: what is asked for again is read again. */
function release(file: DicomFile): void {
  file.read = undefined
  file.overlays = []
  for (const id of file.frameIds) {
    // Voxels that a volume shares belong to that volume.
    if (cache.getImageLoadObject(id) && !cache.getImage(id)?.sharedCacheKey) cache.removeImageLoadObject(id)
    toolkitMetadata.clearQuery(MetadataModules.NATURALIZED, id)
  }
}

/** The main window names the series on screen; those shown long ago, and earlier sources, give their memory back. */
export function releaseImageIdsForSeriesExcept(shownSeries: readonly string[]): void {
  recentSeries = [...recentSeries.filter((uid) => !shownSeries.includes(uid)), ...shownSeries]
  recentSeries = recentSeries.slice(-Math.max(RECENT_SERIES_WINDOW, shownSeries.length))
  const kept = new Set(recentSeries)
  for (const file of filesById.values()) {
    if (file.source !== openSource) {
      release(file)
      filesById.delete(file.id)
    } else if (!kept.has(file.seriesUID) && recordOf(file)) {
      release(file)
    }
  }
}

/** Another source opens: a path may now stand for another file, so every file gets new ids. */
export function resetTrackedImageIds(): void {
  bumpOpticalReadToken()
  openSource++
  filesByPath.clear()
  recentSeries = []
}

/** Before an advanced window opens. The ids stay good. */
export function releaseAllTrackedImageIds(): void {
  for (const file of filesById.values()) release(file)
}

export function bumpOpticalReadToken(): void {
  opticalReadToken++
}

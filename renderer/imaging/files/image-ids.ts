/**
 * Files under the ids by which the toolkit knows them. An id can be had without reading its file. The file is read when
 * an image or its header is first needed, and again after its memory was given back.
 */
import { cache } from '@cornerstonejs/core'
import { Enums, metaData as toolkitMetadata, utilities } from '@cornerstonejs/metadata'
import { framesInFile } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { isSameObject, listedObject } from '#shared/images/listed-object.ts'
import { parseDicomLimitCode } from '#shared/settings/limits.ts'
import { isOpticalReadAborted, OPTICAL_READ_ABORTED } from '#shared/errors/read-aborted.ts'
import { UnreadableImageError } from '../decoding/unreadable-image.ts'
import { numbersOf, type ImageHeader } from '../headers/header-values.ts'
import { fileIdOf, frameIndexOf, type ImageId } from '../headers/image-id.ts'
import { takeApart, type StoredPixels } from './file-parts.ts'
import { withoutDeflation } from './inflate-beside.ts'
import { noteIssue } from './issue-tallies.ts'
import { overlaysOfFrame, type OverlayPlane, type StoredOverlay } from './overlay-planes.ts'
import { frameReader, type FrameReader } from './stored-frames.ts'

const { MetadataModules } = Enums

/** How many recently shown series keep their bytes and pixels. */
const RECENT_SERIES_WINDOW = 4

type DicomFile = {
  /** The number of the source that the file belongs to. In the next source the same path may be another file. */
  readonly source: number
  /** The latest record of the file. The study list may have learned more about it since it was first read. */
  instance: InstanceRecord
  readonly seriesUID: string
  readonly id: ImageId
  frameIds: readonly ImageId[]
  overlays: readonly StoredOverlay[]
  /** How many bytes the host has given. Absent while the file cannot be had. */
  length?: number | undefined
  /** How many there were when an image of the file could not be shown last. Absent if the file could not be had. */
  failedLength?: number | undefined
  /** Settled once the toolkit holds the header. The pixels stay here until they are decoded. */
  read?: Promise<FilePixels | undefined>
}

type FilePixels = StoredPixels & { readonly frame: FrameReader }

/**
 * The files by their paths. A path has several where the study list first showed another object for it, as it does when
 * a DICOMDIR is wrong.
 */
const filesByPath = new Map<string, readonly DicomFile[]>()
/** Holds files of earlier sources too, until these are released. */
const filesById = new Map<ImageId, DicomFile>()
/** The series UIDs, the one that was shown longest ago first. */
let recentSeries: readonly string[] = []
let lastFileNumber = -1
let openSource = 0
/** A read that began under an older token is dropped when it returns. */
let opticalReadToken = 0

function frameIdsOf(fileId: ImageId, frameCount: number): ImageId[] {
  return Array.from({ length: frameCount }, (_, frame) => (frame === 0 ? fileId : `${fileId}&frame=${frame + 1}`))
}

function fileOf(instance: InstanceRecord): DicomFile {
  const atPath = filesByPath.get(instance.filePath) ?? []
  let file = atPath.find((each) => each.instance === instance || isSameObject(each.instance, instance))
  if (!file) {
    const id = `dicomfile:${++lastFileNumber}`
    file = { source: openSource, instance, seriesUID: instance.seriesInstanceUID ?? '', id, frameIds: [id], overlays: [] }
    filesByPath.set(instance.filePath, [...atPath, file])
    filesById.set(id, file)
  }
  file.instance = instance
  const frameCount = framesInFile(instance)
  if (frameCount !== file.frameIds.length) file.frameIds = frameIdsOf(file.id, frameCount)
  return file
}

const NO_OVERLAYS: readonly StoredOverlay[] = []

/** The path of the file that holds the image. */
export const pathOfImage = (imageId: ImageId): string | undefined => filesById.get(fileIdOf(imageId))?.instance.filePath

export const overlaysOfImage = (imageId: ImageId): readonly OverlayPlane[] =>
  overlaysOfFrame(filesById.get(fileIdOf(imageId))?.overlays ?? NO_OVERLAYS, frameIndexOf(imageId))

/**
 * Tells the toolkit the ids of a file's frames. It would make up one for each frame that a damaged header claims, which
 * may be billions.
 */
export function tellFrameIdsToToolkit(): void {
  const provider = (_next: unknown, imageId: ImageId) => new Set(filesById.get(fileIdOf(imageId))?.frameIds ?? [imageId])
  toolkitMetadata.addTypedProvider(MetadataModules.FRAME_IMAGE_IDS, provider as never, { priority: 10_000 })
}

async function readBytes(file: DicomFile): Promise<Uint8Array> {
  const generation = opticalReadToken
  const { instance, seriesUID } = file
  const context = { generation, ...(seriesUID && { seriesUID }), listed: listedObject(instance) }
  file.length = undefined
  const bytes = await vexa.readFile(instance.filePath, context).catch((error: unknown) => {
    if (!isOpticalReadAborted(error)) noteIssue('slice_read_failed', context)
    throw error
  })
  if (generation !== opticalReadToken) throw new Error(OPTICAL_READ_ABORTED)
  file.length = bytes.length
  return bytes
}

const recordOf = (file: DicomFile) => toolkitMetadata.get(MetadataModules.NATURALIZED, file.id) as ImageHeader | undefined

const frameCountOf = (header: ImageHeader) => numbersOf(header.NumberOfFrames)[0] || 1

async function takeIn(file: DicomFile, bytes: Uint8Array): Promise<FilePixels | undefined> {
  const { header, pixels, overlays } = takeApart(await withoutDeflation(bytes))
  if (file.overlays.length === 0) file.overlays = overlays
  // When only the pixels had been given back, the header is still in place. It must stay, since somebody may be drawing
  // with it.
  if (!recordOf(file)) await utilities.addDicomPart10Instance(file.id, header)
  const frame = pixels && frameReader(pixels, frameCountOf(recordOf(file)!))
  // The source of the file may have been closed meanwhile.
  if (!filesById.has(file.id)) release(file)
  return frame && { ...pixels, frame }
}

async function read(file: DicomFile): Promise<FilePixels | undefined> {
  const bytes = await readBytes(file)
  return takeIn(file, bytes).catch((error: unknown) => {
    throw parseDicomLimitCode(error) ? error : new UnreadableImageError('damaged', error)
  })
}

/** The stored pixels of the file that the image belongs to. By then the toolkit holds its header. */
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

const hasGrown = async ({ instance }: DicomFile, length: number | undefined) => length !== undefined && vexa.hasFileGrown(instance.filePath, length)

/** Whether an image that could not be shown is worth another try: its file could not be had, or has grown since. */
export async function mayBeShownNow(imageId: ImageId): Promise<boolean> {
  const file = filesById.get(fileIdOf(imageId))
  // Somebody else may have read the file since.
  return file !== undefined && (file.failedLength === undefined || hasGrown(file, file.failedLength))
}

/**
 * Does work on the file of an image. If it fails because something of the file is missing, but the file has grown since it was read,
 * somebody is still copying it. Then it is read and the work done once more.
 */
export async function withWholeFile<T>(imageId: ImageId, work: () => Promise<T>): Promise<T> {
  const attempt = () => work().catch((error: unknown) => {
    const file = filesById.get(fileIdOf(imageId))
    if (file) file.failedLength = file.length
    throw error
  })
  try {
    return await attempt()
  } catch (error) {
    const file = filesById.get(fileIdOf(imageId))
    const reason = error instanceof UnreadableImageError ? error.reason : undefined
    const mayBeCut = reason === 'damaged' || reason === 'noPixels'
    if (!mayBeCut || !file || !(await hasGrown(file, file.length))) throw error
    // A file that ended before its pixels also lacked a part of its header.
    if (reason === 'noPixels') release(file)
    file.read = undefined
    return attempt()
  }
}

/**
 * Gives the stored pixels of a decoded image back. They can be read again. A file of several frames keeps them unless
 * `withOtherFrames` is true, since its other frames still need them.
 */
export function dropStoredPixels(imageId: ImageId, withOtherFrames = false): void {
  const file = filesById.get(fileIdOf(imageId))
  const header = file && recordOf(file)
  if (header && (withOtherFrames || frameCountOf(header) === 1)) file.read = undefined
}

/** Answers one id for each frame for which the record stands, without reading the file. */
export function imageIdsOfInstance(instance: InstanceRecord): readonly ImageId[] {
  const { frameIds } = fileOf(instance)
  return instance.frames?.map(({ frame }) => frameIds[frame]!) ?? frameIds
}

/** The id of a frame that is named by its number in the file, counted from 1. Absent if the record does not stand for it. */
export function imageIdOfFrame(instance: InstanceRecord, number: number): ImageId | undefined {
  const isShown = instance.frames?.some(({ frame }) => frame === number - 1) ?? true
  return isShown ? fileOf(instance).frameIds[number - 1] : undefined
}

/** Answers the same ids once the file has been read, so that the toolkit knows its header. */
export async function imageIdsForInstance(instance: InstanceRecord): Promise<readonly ImageId[]> {
  const file = fileOf(instance)
  if (!recordOf(file)) await withWholeFile(file.id, () => readPixels(file.id))
  return imageIdsOfInstance(instance)
}

/** Gives the memory of the file and its decoded frames back. Its ids stay valid: what is asked for again is read again. */
function release(file: DicomFile): void {
  file.read = undefined
  file.overlays = []
  for (const id of file.frameIds) {
    // An image whose voxels a volume shares must stay for that volume. One that is still on its way into a volume has none
    // yet, but the toolkit takes it for shared already and would refuse to drop it.
    if (cache.getImageLoadObject(id) && !cache.getImage(id)?.sharedCacheKey) cache.removeImageLoadObject(id, { force: true })
    toolkitMetadata.clearQuery(MetadataModules.NATURALIZED, id)
  }
}

/**
 * The main window names the series on screen. Files of earlier sources, and those of series that were last shown long
 * ago, give their memory back.
 */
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

/** Prepares for another source: a path may now stand for another file, so every file gets a new id. */
export function resetTrackedImageIds(): void {
  bumpOpticalReadToken()
  openSource++
  filesByPath.clear()
  recentSeries = []
}

/** Gives the memory of all files back before an advanced window opens. The ids stay valid. */
export function releaseAllTrackedImageIds(): void {
  for (const file of filesById.values()) release(file)
}

export function bumpOpticalReadToken(): void {
  opticalReadToken++
}

/**
 * The volume of a series: the one road to it for every view.
 *
 * Who owns the voxels:
 * - A shared volume has none of its own. It is made of the decoded images that the cells show too, so nobody writes
 *   into it, and its end leaves them as they are. All views of a page that ask for the same images get the same one.
 * - With its gantry tilt corrected it does have voxels of its own, which are as untouchable, since others show them.
 * - An own volume is for one view alone, which may smooth it, cut it and write into it as it likes. The toolkit does not
 *   know it.
 *
 * Whoever loads a volume holds it, and lets it go once no viewport of theirs shows it any more. It ends with its last holder.
 */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { ensureImagingInitialized } from '../engine/set-up.ts'
import { noteIssue } from '../files/issue-tallies.ts'
import { buildFromImages, buildFromVoxels, type VolumeVoxels } from './build-volume.ts'
import { middleOfSeries, type MiddleImage } from './first-range.ts'
import { growVolume, type GrowingVolume } from './growing-volume.ts'
import { buildOwnVolume } from './own-volume.ts'
import { createSharedWork, type Work } from './shared-work.ts'
import { valuesOf } from '../voxels/series-values.ts'
import { correctTilt, type TiltCorrectionStatus, type TiltFailureReason } from '../voxels/tilt-correction.ts'
import { dropVolume, type VolumeName } from './toolkit-volume.ts'
import { spaceOf } from './volume-space.ts'
import { MprGeometryError, MprVolumeLoadCancelledError } from '../voxels/volume-errors.ts'
import { loadVolumeImages, type VolumeImage } from '../voxels/volume-images.ts'

export type MprVolumeLoadRequest = {
  readonly seriesInstanceUID: string
  readonly instances: readonly InstanceRecord[]
  readonly signal?: AbortSignal
  /** While images are still missing, `growing` can be shown. Nobody may hold it, measure in it or write into it. */
  readonly onProgress?: (loaded: number, total: number, growing?: SeriesVolume) => void
  readonly correctGantryTilt?: boolean
  /** Where memory is short: of a longer series only every second image is loaded, or every third, and so on. */
  readonly mostSlices?: number
  /** 'own' is for a view that writes into the voxels. */
  readonly voxels?: 'shared' | 'own'
}

export type SeriesVolume = VolumeVoxels & {
  /** Viewports show the volume by this name. */
  readonly volumeId: string
  readonly tiltCorrection: TiltCorrectionStatus
  /** How many images could not be read. Their slices are blank. */
  readonly unreadableImages: number
  /** Set while images are still missing. */
  readonly isGrowing?: true
  /** Whether white stands for the lowest values. */
  readonly isInverted: boolean
  /** Absent in an own volume, whose images are not kept. */
  readonly middle?: MiddleImage
  /** Call once the volume is no longer needed. A second call changes nothing. */
  release(): void
}

const hold = createSharedWork<SeriesVolume>((volume) => volume.release())
let volumes = 0

/**
 * Loads the volume of a series, for cells and all windows that show one and not for MPR alone.
 * Fails with one of the errors of volume-errors.ts, or with the error that kept the images from being read.
 */
export async function loadMprVolume(request: MprVolumeLoadRequest): Promise<SeriesVolume> {
  await ensureImagingInitialized()
  const { seriesInstanceUID, instances, correctGantryTilt, voxels } = request
  const space = `${spaceOf(seriesInstanceUID, instances)}${correctGantryTilt ? ':tilt' : ''}`
  const volumeId = `volume-${++volumes}`
  try {
    // Once a scan has found more images, the next who asks gets another volume.
    const { result, release } = await hold(voxels === 'own' ? volumeId : `${instances.length}/${seriesInstanceUID}/${space}`, buildVolume({ volumeId, space }, request), request)
    return { ...result, release }
  } catch (error) {
    throw request.signal?.aborted ? new MprVolumeLoadCancelledError() : error
  }
}

function buildVolume(name: VolumeName, request: MprVolumeLoadRequest): Work<SeriesVolume> {
  return async (signal, onProgress) => {
    const built = await build(name, request, signal, onProgress).catch((error: unknown) => {
      const isExpected = signal.aborted || error instanceof MprGeometryError
      if (!isExpected) noteIssue('volume_build_failed', { seriesUID: request.seriesInstanceUID })
      // Part of the volume may already be in the cache.
      dropVolume(name.volumeId)
      throw error
    })
    if (typeof built !== 'string') return built
    // The images are there by now, and another view may already show their uncorrected volume.
    const plain = await loadMprVolume({ ...request, signal, correctGantryTilt: false, onProgress: undefined })
    return { ...plain, tiltCorrection: { requested: true, applied: false, reason: built } }
  }
}

const isInverted = (images: readonly VolumeImage[]) => images.some(({ image }) => image?.invert === true)

const NO_CORRECTION: TiltCorrectionStatus = { requested: false, applied: false }

/** Loads the images. Unless its tilt is to be corrected, the volume can be shown from the middle of the series on, before the others are there. */
async function loadImages(
  name: VolumeName,
  { instances, mostSlices, correctGantryTilt }: MprVolumeLoadRequest,
  signal: AbortSignal,
  onProgress: NonNullable<MprVolumeLoadRequest['onProgress']>,
): Promise<{ readonly images: readonly VolumeImage[]; readonly growing?: GrowingVolume }> {
  let growing: GrowingVolume | undefined
  let early: SeriesVolume | undefined
  const images = await loadVolumeImages(instances, {
    signal,
    mostSlices,
    onProgress: (done, total) => onProgress(done, total, early),
    onMiddle(placed) {
      if (correctGantryTilt) return
      growing = growVolume(name, placed)
      early = growing && {
        ...growing, isGrowing: true, unreadableImages: 0, isInverted: isInverted(placed), middle: middleOfSeries(placed),
        tiltCorrection: NO_CORRECTION, release() {},
      }
    },
    onImage: (image) => growing?.add(image),
  })
  growing?.finish()
  return { images, growing }
}

/** Answers the reason instead of a volume where the tilt should be corrected but cannot be. */
async function build(
  name: VolumeName,
  wanted: MprVolumeLoadRequest,
  signal: AbortSignal,
  onProgress: NonNullable<MprVolumeLoadRequest['onProgress']>,
): Promise<SeriesVolume | TiltFailureReason> {
  const { volumeId } = name
  if (wanted.voxels === 'own') return { volumeId, ...(await buildOwnVolume(wanted, signal, onProgress)), release() {} }
  const { correctGantryTilt } = wanted
  // Correcting the tilt takes about as long as loading the images, so it counts as much in the progress.
  const parts = correctGantryTilt ? 2 : 1
  const { images, growing } = await loadImages(name, wanted, signal, (done, total, early) => onProgress(done, parts * total, early))
  // The toolkit cannot change the type of the voxels that it draws, so another type needs another volume.
  const isAnother = growing && growing.type !== valuesOf(images.flatMap(({ image }) => image ?? [])).type
  const request = { ...name, volumeId: isAnother ? `whole-${volumeId}` : volumeId, images, signal }
  const release = () => {
    dropVolume(request.volumeId)
    dropVolume(volumeId)
  }
  const volume = {
    volumeId: request.volumeId,
    unreadableImages: images.filter(({ image }) => !image).length,
    isInverted: isInverted(images),
    middle: middleOfSeries(images),
    release,
  }
  if (!correctGantryTilt) {
    return { ...volume, ...(await buildFromImages(request)), tiltCorrection: NO_CORRECTION }
  }
  const corrected = await correctTilt(images, signal, (done) => onProgress(images.length + done, parts * images.length))
  if (!corrected.ok) return corrected.reason
  const tiltCorrection = { requested: true, applied: true, angleDeg: corrected.angleDeg }
  return { ...volume, ...(await buildFromVoxels(request, corrected)), tiltCorrection }
}

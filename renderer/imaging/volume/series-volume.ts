/**
 * The volume of a series: the one road to it for every view.
 *
 * Who owns the voxels:
 * - A shared volume has none of its own. It is made of the decoded images that the cells show too, so nobody writes
 *   into it, and its end leaves them as they are. All views of a page that ask for the same series get the same one.
 * - With its gantry tilt corrected it does have voxels of its own, which are as untouchable, since others show them.
 * - An own volume is a copy for one view alone, which may smooth it, cut it and write into it as it likes.
 *
 * Whoever loads a volume holds it, and lets it go once no viewport of theirs shows it any more. It ends with its last
 * holder; a load that begins meanwhile waits for that end and then starts anew.
 */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { ensureImagingInitialized } from '../engine/set-up.ts'
import { noteIssue } from '../files/issue-tallies.ts'
import { buildCopy, buildFromImages, buildFromVoxels, type VolumeVoxels } from './build-volume.ts'
import { growVolume, type GrowingVolume } from './growing-volume.ts'
import { createHeldWork, type Work } from './held-work.ts'
import { valuesOf } from '../voxels/series-values.ts'
import { correctTilt, type TiltFailureReason } from '../voxels/tilt-correction.ts'
import { dropVolume } from './toolkit-volume.ts'
import { MprGeometryError, MprVolumeLoadCancelledError } from '../voxels/volume-errors.ts'
import { loadVolumeImages, type VolumeImage } from '../voxels/volume-images.ts'

export type MprVolumeLoadRequest = {
  readonly seriesInstanceUID: string
  readonly instances: readonly InstanceRecord[]
  readonly signal?: AbortSignal
  /** While images are still missing, the volume that is growing may be shown: nobody is to hold, measure or write into it. */
  readonly onProgress?: (loaded: number, total: number, growing?: SeriesVolume) => void
  readonly correctGantryTilt?: boolean
  /** 'own' for a view that writes into the voxels. */
  readonly voxels?: 'shared' | 'own'
}

export type TiltCorrectionStatus = {
  readonly requested: boolean
  readonly applied: boolean
  /** Why a correction that was asked for could not be made. */
  readonly reason?: TiltFailureReason
  readonly angleDeg?: number
}

export type SeriesVolume = VolumeVoxels & {
  /** The name by which viewports are told to show it. */
  readonly volumeId: string
  readonly tiltCorrection: TiltCorrectionStatus
  /** Images that could not be read: their places in the volume are blank. */
  readonly unreadableImages: number
  /** Images are still missing. */
  readonly isGrowing?: true
  /** White stands for its lowest values. */
  readonly isInverted: boolean
  /** A second call does nothing. */
  release(): void
}

const hold = createHeldWork<SeriesVolume>((volume) => volume.release())
let ownVolumes = 0

function volumeIdFor({ seriesInstanceUID, correctGantryTilt, voxels }: MprVolumeLoadRequest): string {
  const shared = `mpr-volume-${seriesInstanceUID}${correctGantryTilt ? ':tilt' : ''}`
  return voxels === 'own' ? `${shared}:own-${++ownVolumes}` : shared
}

/** Fails with one of the errors of volume-errors.ts, or with what kept the images from being read. */
export async function loadMprVolume(request: MprVolumeLoadRequest): Promise<SeriesVolume> {
  await ensureImagingInitialized()
  const volumeId = volumeIdFor(request)
  try {
    const { result, release } = await hold(volumeId, buildVolume(volumeId, request), request)
    return { ...result, release }
  } catch (error) {
    throw request.signal?.aborted ? new MprVolumeLoadCancelledError() : error
  }
}

function buildVolume(volumeId: string, request: MprVolumeLoadRequest): Work<SeriesVolume> {
  return async (signal, onProgress) => {
    const built = await build(volumeId, request, signal, onProgress).catch((error: unknown) => {
      const isExpected = signal.aborted || error instanceof MprGeometryError
      if (!isExpected) noteIssue('volume_build_failed', { seriesUID: request.seriesInstanceUID })
      // It may have begun to grow.
      dropVolume(volumeId)
      throw error
    })
    if (typeof built !== 'string') return built
    // The images are there by now, and maybe somebody shows their plain volume.
    const plain = await loadMprVolume({ ...request, signal, correctGantryTilt: false, onProgress: undefined })
    return { ...plain, tiltCorrection: { requested: true, applied: false, reason: built } }
  }
}

const isInverted = (images: readonly VolumeImage[]) => images.some(({ image }) => image?.invert === true)

const NO_CORRECTION: TiltCorrectionStatus = { requested: false, applied: false }

/** Answers why the gantry tilt cannot be corrected, where it was to be and cannot. */
async function build(
  volumeId: string,
  { instances, correctGantryTilt, voxels }: MprVolumeLoadRequest,
  signal: AbortSignal,
  onProgress: NonNullable<MprVolumeLoadRequest['onProgress']>,
): Promise<SeriesVolume | TiltFailureReason> {
  /** With a correction, as much again is to be done once the images are there. */
  const parts = correctGantryTilt ? 2 : 1
  let growing: GrowingVolume | undefined
  let early: SeriesVolume | undefined
  const images = await loadVolumeImages(instances, {
    signal,
    onProgress: (done, total) => onProgress(done, parts * total, early),
    onMiddle(placed) {
      if (correctGantryTilt || voxels === 'own') return
      growing = growVolume(volumeId, placed)
      early = growing && {
        ...growing, isGrowing: true, unreadableImages: 0, isInverted: isInverted(placed), tiltCorrection: NO_CORRECTION, release() {},
      }
    },
    onImage: (image) => growing?.add(image),
  })
  growing?.finish()
  // The toolkit cannot change the type of what it draws: with another one it is another volume.
  const isAnother = growing && growing.type !== valuesOf(images.flatMap(({ image }) => image ?? [])).type
  const place = { volumeId: isAnother ? `${volumeId}:whole` : volumeId, images, signal }
  const release = () => {
    dropVolume(place.volumeId)
    dropVolume(volumeId)
  }
  const volume = {
    volumeId: place.volumeId,
    unreadableImages: images.filter(({ image }) => !image).length,
    isInverted: isInverted(images),
    release,
  }
  if (!correctGantryTilt) {
    const plain = await (voxels === 'own' ? buildCopy(place) : buildFromImages(place))
    return { ...volume, ...plain, tiltCorrection: NO_CORRECTION }
  }
  const corrected = await correctTilt(images, signal, (done) => onProgress(images.length + done, parts * images.length))
  if (!corrected.ok) return corrected.reason
  const tiltCorrection = { requested: true, applied: true, angleDeg: corrected.angleDeg }
  return { ...volume, ...(await buildFromVoxels(place, corrected)), tiltCorrection }
}

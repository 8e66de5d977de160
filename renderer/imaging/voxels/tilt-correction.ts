/** Corrects the voxels of a series taken with a tilted gantry, so that the anatomy stands straight. */
import type { Types } from '@cornerstonejs/core'
import { placesOfEvenSlices } from '#shared/geometry/slices/slice-spacing.ts'
import { planGantryTiltCorrection, type TiltRefusal } from '#shared/geometry/slices/tilt-plan.ts'
import { dot } from '#shared/geometry/vectors.ts'
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { VOXEL_ARRAYS, type Voxels } from '#shared/images/voxel-type.ts'
import { gridOfTiltPlan } from './grid-of-slices.ts'
import { makeRoomForImages } from './image-room.ts'
import { newVoxels, valuesOf } from './series-values.ts'
import { spreadSlices } from './spread-slices.ts'
import { runTiltResample } from './tilt-resample.ts'
import { SegmentationCacheError } from './volume-errors.ts'
import type { VolumeImage } from './volume-images.ts'

/** 'over_budget': the volume is too large for any machine. 'no_headroom': there is not enough memory at this moment. */
export type TiltFailureReason = TiltRefusal | 'over_budget' | 'no_headroom'

export type TiltCorrectionStatus = {
  readonly requested: boolean
  readonly applied: boolean
  /** Why the tilt could not be corrected although this was asked for. */
  readonly reason?: TiltFailureReason
  readonly angleDeg?: number
}

export type CorrectedVoxels = {
  readonly ok: true
  readonly angleDeg: number
  readonly grid: VolumeGrid
  readonly voxels: Voxels
}
type Refused = { readonly ok: false; readonly reason: TiltFailureReason }

const MAX_BYTES = 512 * 2 ** 20

/**
 * The value that fills gaps: the darkest of the first slice's corners, which show air or what the scanner puts beside its
 * round picture.
 */
function backgroundOf(image: Types.IImage | undefined, black: number): number {
  if (!image) return black
  const pixels = image.getPixelData()
  const corners = [0, image.columns - 1, pixels.length - image.columns, pixels.length - 1]
  return Math[image.invert ? 'max' : 'min'](...corners.map((corner) => pixels[corner]!))
}

export async function correctTilt(
  images: readonly VolumeImage[],
  signal: AbortSignal,
  onProgress: (done: number) => void,
): Promise<CorrectedVoxels | Refused> {
  const plan = planGantryTiltCorrection(images.map(({ geometry }) => geometry))
  if (!plan.ok) return plan
  const decoded = images.flatMap(({ image }) => image ?? [])
  if (decoded.some(({ numberOfComponents }) => numberOfComponents > 1)) return { ok: false, reason: 'bad_geometry' }
  const values = valuesOf(decoded)
  const { order, outRows, outCols, tiltAngleDeg: angleDeg } = plan
  const length = order.length * outRows * outCols
  const bytes = length * VOXEL_ARRAYS[values.type].BYTES_PER_ELEMENT
  if (bytes > MAX_BYTES) return { ok: false, reason: 'over_budget' }
  let voxels: Voxels
  try {
    makeRoomForImages(bytes)
    voxels = newVoxels(values.type, length)
  } catch (error) {
    if (!(error instanceof SegmentationCacheError)) throw error
    return { ok: false, reason: 'no_headroom' }
  }
  const imageAt = (index: number) => images[order[index]!]!
  const fill = backgroundOf(imageAt(0).image, values.black)
  const sliceAt = (index: number) => {
    const { image, geometry: { columns, rows } } = imageAt(index)
    const pixels = image?.getPixelData() ?? new VOXEL_ARRAYS[values.type](rows * columns).fill(fill)
    return { columns, pixels, fill, type: values.type }
  }
  await runTiltResample({ plan, sliceAt, into: voxels, signal, onProgress })
  const places = placesOfEvenSlices(order.map((index) => dot(images[index]!.geometry.ipp, plan.direction[2])))
  if (places) await spreadSlices(voxels, places, (slice) => !imageAt(slice).image, signal)
  return { ok: true, angleDeg, grid: gridOfTiltPlan(plan), voxels }
}

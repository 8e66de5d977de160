/** From the seed, the range and the box to the outlines of the lesion. Nothing of it is changed before all of them are there. */
import type { InstanceRecord } from '#shared/instance-record.ts'
import type { GrowRefusal } from '../../../workers/lesions/growing/grow.ts'
import { runJob } from '../../../workers/lesions/run/run-job.ts'
import { reportUsage, type VolumeMeasureStep } from '../../analytics/index.ts'
import { imageIdsOfInstance, imageValues } from '../../imaging/index.ts'
import { cellLesions } from '../lesions/cell-lesions.ts'
import { editLesion } from '../lesions/edit-lesion.ts'
import { imageOf } from '../lesions/stack.ts'
import type { WizardError } from '../lesions/wizard.ts'
import { GROW_VOXEL_CAP, MOST_GROW_VOXELS } from '../limits.ts'
import { lesionOf, reportStep, tell, wizardOf, type Flow } from './flow.ts'
import { growRoomOf, type GrowRoom } from './grow-room.ts'
import { grownInto } from './grown-drawing.ts'

type Reason = VolumeMeasureStep['reason']

/**
 * The user is told the exact refusal, but usage reports do not tell the two seed cases apart.
 */
const REASONS: Readonly<Record<GrowRefusal, Reason>> = {
  seedInOtherLesion: 'seed_out_of_range', seedOutOfRange: 'seed_out_of_range', leaked: 'leaked', nothingFound: 'nothing_found',
}

/**
 * Without a reason only the user is told and no step is reported, as when the seed, range or box
 * is missing.
 */
function refuse(flow: Flow, error: WizardError, reason?: Reason): void {
  tell(flow, { type: 'failed', error })
  if (reason) reportStep(flow, { step: 'segmentation_failed', reason })
}

const reportError = (error: unknown) => reportUsage({ type: 'appError', area: 'volume_measure', code: 'other', error })

/** By lesion. */
const runs = new Map<string, AbortController>()

/**
 * Stays silent if no run was left to end, so a second press does not report another cancellation.
 */
export function cancelGrow(flow: Flow): void {
  if (abandonGrow(flow)) refuse(flow, 'cancelled', 'cancelled')
}

/** For who has no more use for it. Answers whether there was something to end. */
export function abandonGrow({ lesionId }: Flow): boolean {
  runs.get(lesionId)?.abort()
  return runs.delete(lesionId)
}

export async function growLesion(flow: Flow): Promise<void> {
  const { stack, lesions } = cellLesions(flow.viewportId).getState()
  const { seed, range, box } = wizardOf(flow)
  const seedSlice = stack.places.get(seed?.image ?? '')
  if (!seed || !range || !box) return refuse(flow, 'needSeed')
  if (!stack.spacingMm) return refuse(flow, 'noSliceSpacing', 'no_pixel_spacing')
  // Compared with undefined because 0 is a valid place, that of the first slice.
  if (seedSlice === undefined) return refuse(flow, 'loadFailed', 'series_not_loaded')
  const { pixelSpacing, columns, rows } = imageOf(stack, seed.image)!
  if (!pixelSpacing) return refuse(flow, 'noPixelSpacing', 'no_pixel_spacing')
  const room = growRoomOf(box, seedSlice, { columns, rows, slices: stack.images.length, pixelSpacing, spacingMm: stack.spacingMm })
  // Checked before voxelsIn allocates its array. At 4 bytes a voxel, 200 × 200 × 100 already take
  // 16 MB.
  if (room.size[0] * room.size[1] * room.size[2] > MOST_GROW_VOXELS) {
    reportError(new Error('volume_grow_memory'))
    return refuse(flow, 'tooMuchMemory', 'memory')
  }

  // Only one run per lesion may write its result. The checks above come first, so a refused start
  // does not end a run in progress.
  abandonGrow(flow)
  const run = new AbortController()
  runs.set(flow.lesionId, run)
  const [left, top, first] = room.corner
  const images = stack.images.slice(first, first + room.size[2])
  tell(flow, { type: 'growBegun', total: images.length })
  // Tells the report how far the run came: it changes once the voxels are there and the worker
  // takes over.
  let reason: Reason = 'other'
  try {
    const voxels = await voxelsIn(room, images, { columns, rows }, run.signal, () => tell(flow, { type: 'imageLoaded' }))
    reason = 'worker_failed'
    const others = lesions.filter(({ id }) => id !== flow.lesionId)
    // The worker counts from the corner of the box: with left 100, a seed at x 130.7 becomes 30.
    // The ends of the range may come in either order, hence min and max. The buffer is handed
    // over, so voxels must not be read afterwards.
    const result = await runJob('grow', {
      voxels,
      size: room.size,
      corner: [left, top],
      image: [columns, rows],
      seed: [Math.floor(seed.x) - left, Math.floor(seed.y) - top, seedSlice - first],
      low: Math.min(range.low, range.high),
      high: Math.max(range.low, range.high),
      taken: images.map(({ sopInstanceUID: uid = '' }) => others.flatMap(({ drawing }) => drawing.regions.get(uid) ?? [])),
      mostVoxels: GROW_VOXEL_CAP,
    }, { signal: run.signal, handOver: [voxels.buffer] })
    // The run may have been ended during the wait. Whoever did so has dealt with it, so nothing
    // may be written or told here.
    if (run.signal.aborted) return
    if (!result.ok) return refuse(flow, result.reason, REASONS[result.reason])

    // Regions match the images by index. Images without one are left out, so the size of the map
    // is the number of slices grown.
    const grown = new Map(images.flatMap(({ sopInstanceUID: uid = '' }, index) => (result.regions[index] ? [[uid, result.regions[index]]] : [])))
    // Read afresh, as the lesion may have changed or gone while the worker ran.
    const lesion = lesionOf(cellLesions(flow.viewportId).getState(), flow)
    if (lesion) editLesion(flow.viewportId, flow.lesionId, () => grownInto(lesion, grown))
    // An outline on the first or last slice of the box, with more of the stack beyond it, means
    // that the lesion may go on there. The slices told are counted from 1: first 40 with 30 images
    // gives 41 to 70.
    const goesOn = (result.regions[0] && first > 0) || (result.regions.at(-1) && first + images.length < stack.images.length)
    tell(flow, { type: 'grown', grownSlices: grown.size, cut: goesOn ? [first + 1, first + images.length] : null })
  } catch (error) {
    if (run.signal.aborted) return
    reportError(error)
    refuse(flow, 'loadFailed', reason)
  } finally {
    // A newer run may have taken the place of this one and must stay cancellable.
    if (runs.get(flow.lesionId) === run) runs.delete(flow.lesionId)
  }
}

/** Only what lies in the box is kept of each image. */
async function voxelsIn(
  { corner: [left, top], size: [width, height] }: GrowRoom, images: readonly InstanceRecord[], size: { readonly columns: number; readonly rows: number },
  signal: AbortSignal, onImage: () => void,
): Promise<Float32Array<ArrayBuffer>> {
  // Lies slice by slice, then row by row: in a box of 40 × 30, row 2 of slice 1 starts at (30 + 2)
  // × 40 = 1280.
  const voxels = new Float32Array(width * height * images.length)
  for (const [slice, instance] of images.entries()) {
    const image = await imageValues(imageIdsOfInstance(instance)[0]!)
    // Throws into the catch of growLesion, which returns quietly for an ended run.
    signal.throwIfAborted()
    // A missing image fails here as well. Another width would shift each row that is read below.
    if (image?.columns !== size.columns || image.rows !== size.rows) throw new Error('image_load_failed:size_mismatch')
    for (let row = 0; row < height; row++) {
      const from = (top + row) * size.columns + left
      const to = (slice * height + row) * width
      for (let column = 0; column < width; column++) voxels[to + column] = image.values[from + column]!
    }
    onImage()
  }
  return voxels
}

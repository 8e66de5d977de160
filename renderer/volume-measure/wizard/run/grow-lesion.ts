/** Lets a lesion grow from the seed, the range and the box. Its outlines change only once the whole result is there. */
import type { GrowRefusal, GrowRequest } from '../../../../workers/lesions/growing/grow.ts'
import type { Region } from '../../../../workers/lesions/region.ts'
import { runJob } from '../../../../workers/lesions/run/run-job.ts'
import type { VolumeMeasureStep } from '../../../analytics/index.ts'
import { imageIdsOfInstance, imageValues, type ImageId } from '../../../imaging/index.ts'
import type { Growth, ImageUid, WizardError } from '../../../lesions/index.ts'
import { editLesion } from '../../measured/edit-lesion.ts'
import { measuredIn } from '../../measured/measured-cell.ts'
import { reportFailure } from '../../measured/report-failure.ts'
import { imageOf } from '../../measured/stack.ts'
import { GROW_VOXEL_CAP, MOST_GROW_VOXELS } from '../../measured/lesion-limits.ts'
import { lesionOf, reportStep, tell, wizardOf, type Flow } from './flow.ts'
import { growRoomOf } from './grow-room.ts'
import { grownInto } from './grown-drawing.ts'

type Reason = VolumeMeasureStep['reason']

const REASONS: Readonly<Record<GrowRefusal, Reason>> = {
  seedOutsideBox: 'seed_out_of_range', seedInOtherLesion: 'seed_out_of_range', seedOutOfRange: 'seed_out_of_range', leaked: 'leaked',
  nothingFound: 'nothing_found',
}

function refuse(flow: Flow, error: WizardError, reason?: Reason): void {
  tell(flow, { type: 'failed', error })
  if (reason) reportStep(flow, { step: 'segmentation_failed', reason })
}

/** The running work, by the id of the lesion. */
const runs = new Map<string, AbortController>()

export function cancelGrow(flow: Flow): void {
  if (abandonGrow(flow)) refuse(flow, 'cancelled', 'cancelled')
}

/** Stops growing without a message. Answers whether the lesion was growing. */
export function abandonGrow({ lesionId }: Flow): boolean {
  runs.get(lesionId)?.abort()
  return runs.delete(lesionId)
}

export async function growLesion(flow: Flow): Promise<void> {
  const plan = planOf(flow)
  if ('error' in plan) return refuse(flow, plan.error, plan.reason)
  abandonGrow(flow)
  const run = new AbortController()
  runs.set(flow.lesionId, run)
  tell(flow, { type: 'growBegun', total: plan.imageIds.length })
  let reason: Reason = 'other'
  try {
    const voxels = await voxelsIn(plan, run.signal, () => tell(flow, { type: 'imageLoaded' }))
    reason = 'worker_failed'
    const result = await runJob('grow', { ...plan.request, voxels }, { signal: run.signal, handOver: [voxels.buffer] })
    if (run.signal.aborted) return
    if (result.ok) finish(flow, plan, result.regions)
    else refuse(flow, result.reason, REASONS[result.reason])
  } catch (error) {
    if (run.signal.aborted) return
    reportFailure(error)
    refuse(flow, 'loadFailed', reason)
  } finally {
    if (runs.get(flow.lesionId) === run) runs.delete(flow.lesionId)
  }
}

type Plan = {
  readonly by: Growth
  readonly request: Omit<GrowRequest, 'voxels'>
  /** The images of the slices that the lesion may reach. */
  readonly uids: readonly ImageUid[]
  readonly imageIds: readonly ImageId[]
  /** The index of the first of these slices, and the number of slices in the stack. */
  readonly first: number
  readonly total: number
}

/** Collects everything that is needed to grow the lesion, or answers the reason why it cannot grow. */
function planOf(flow: Flow): Plan | { readonly error: WizardError; readonly reason?: Reason } {
  const { stack, lesions, series } = measuredIn(flow.cell)
  const { seed, range, bounds, box } = wizardOf(flow)
  if (!seed || !range || !box) return { error: 'needSeed' }
  if (!stack.spacingMm) return { error: 'noSliceSpacing', reason: 'no_pixel_spacing' }
  const image = imageOf(stack, seed.image)
  if (!image) return { error: 'loadFailed', reason: 'series_not_loaded' }
  const { pixelSpacing, columns, rows } = image
  if (!pixelSpacing) return { error: 'noPixelSpacing', reason: 'no_pixel_spacing' }
  const seedSlice = stack.indices.get(seed.image)!
  const total = stack.images.length
  const { corner: [left, top, first], size } = growRoomOf(box, seedSlice, { columns, rows, slices: total, pixelSpacing, spacingMm: stack.spacingMm })
  if (size[0] * size[1] * size[2] > MOST_GROW_VOXELS) {
    reportFailure(new Error('volume_grow_memory'))
    return { error: 'tooMuchMemory', reason: 'memory' }
  }

  const uids = stack.images.slice(first, first + size[2]).map(({ uid }) => uid)
  const instances = new Map(series.instances.map((instance) => [instance.sopInstanceUID, instance]))
  const imageIds = uids.flatMap((uid) => (instances.has(uid) ? imageIdsOfInstance(instances.get(uid)!) : []))
  if (imageIds.length !== uids.length) return { error: 'loadFailed', reason: 'series_not_loaded' }
  const others = lesions.filter(({ id }) => id !== flow.lesionId)
  const request = {
    size,
    corner: [left, top],
    image: [columns, rows],
    seed: [Math.floor(seed.x) - left, Math.floor(seed.y) - top, seedSlice - first],
    low: Math.min(range.low, range.high),
    high: Math.max(range.low, range.high),
    taken: uids.map((uid) => others.flatMap(({ drawing }) => drawing.regions.get(uid) ?? [])),
    mostVoxels: GROW_VOXEL_CAP,
  } as const
  return { by: { seed, range, bounds, box }, request, uids, imageIds, first, total }
}

/** Loads the values of all pixels in the box. The rest of each image is not kept. */
async function voxelsIn({ request, imageIds }: Plan, signal: AbortSignal, onImage: () => void): Promise<Float32Array<ArrayBuffer>> {
  const { corner: [left, top], size: [width, height], image: [columns, rows] } = request
  const voxels = new Float32Array(width * height * imageIds.length)
  for (const [slice, imageId] of imageIds.entries()) {
    const image = await imageValues(imageId)
    signal.throwIfAborted()
    if (image?.columns !== columns || image.rows !== rows) throw new Error('image_load_failed:size_mismatch')
    for (let row = 0; row < height; row++) {
      const from = (top + row) * columns + left
      const to = (slice * height + row) * width
      for (let column = 0; column < width; column++) voxels[to + column] = image.values[from + column]!
    }
    onImage()
  }
  return voxels
}

function finish(flow: Flow, { by, uids, first, total }: Plan, regions: readonly (Region | undefined)[]): void {
  const grown = new Map(uids.flatMap((uid, index) => (regions[index] ? [[uid, regions[index]] as const] : [])))
  const lesion = lesionOf(flow.cell.lesions.getState(), flow)
  if (lesion) editLesion(flow.cell, flow.lesionId, () => grownInto(lesion, grown, by))
  const end = first + uids.length
  const goesOn = (regions[0] && first > 0) || (regions.at(-1) && end < total)
  tell(flow, { type: 'grown', grownSlices: grown.size, cut: goesOn ? [first + 1, end] : null })
}

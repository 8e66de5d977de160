/** Lets a lesion grow from the seed, the range and the box. Its outlines change only once the whole result is there. */
import type { GrowRefusal, GrowRequest } from '../../../../workers/lesions/growing/grow.ts'
import type { Region } from '../../../../workers/lesions/region.ts'
import { runJob } from '../../../../workers/lesions/run/run-job.ts'
import type { VolumeMeasureStep } from '../../../analytics/index.ts'
import { imageIdsOfInstance, imageValues, UnreadableImageError, type ImageId, type ImageValues } from '../../../imaging/index.ts'
import type { GrowthSettings, ImageUid, WizardError } from '../../../lesions/index.ts'
import { beginDrawing } from '../../../tools/index.ts'
import { editLesion } from '../../measured/edit-lesion.ts'
import { measuredIn, unshowableIn } from '../../measured/measured-cell.ts'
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
  const endDrawing = beginDrawing(() => cancelGrow(flow))
  let reason: Reason = 'other'
  try {
    const { voxels, read } = await voxelsIn(flow, plan, run.signal)
    reason = 'worker_failed'
    // The slices on both sides of one that cannot be read are neighbours, so that the lesion grows past it.
    const { size: [columns, rows], seed: [column, row, slice], taken } = plan.request
    const request: GrowRequest = {
      ...plan.request, voxels, size: [columns, rows, read.length], seed: [column, row, read.indexOf(slice)], taken: read.map((each) => taken[each]!),
    }
    const result = await runJob('grow', request, { signal: run.signal, handOver: [voxels.buffer] })
    if (run.signal.aborted) return
    if (result.ok) finish(flow, plan, read, result.regions)
    else refuse(flow, result.reason, REASONS[result.reason])
  } catch (error) {
    if (run.signal.aborted) return
    reportFailure(error)
    refuse(flow, 'loadFailed', reason)
  } finally {
    endDrawing()
    if (runs.get(flow.lesionId) === run) runs.delete(flow.lesionId)
  }
}

type Plan = {
  readonly by: GrowthSettings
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

type Block = {
  /** The values of all pixels in the box, slice after slice. */
  readonly voxels: Float32Array<ArrayBuffer>
  /** The indices of these slices among the planned ones. Images that cannot be shown are missing. */
  readonly read: readonly number[]
}

/** Loads the images one after the other, and keeps only what lies in the box. */
async function voxelsIn(flow: Flow, { request, uids, imageIds }: Plan, signal: AbortSignal): Promise<Block> {
  const { corner: [left, top], size: [width, height], image: [columns, rows], seed } = request
  const voxels = new Float32Array(width * height * imageIds.length)
  const read: number[] = []
  const mayLack = (slice: number, error: unknown) =>
    slice !== seed[2] && (error instanceof UnreadableImageError || unshowableIn(flow.cell).has(uids[slice]!))
  for (const [slice, imageId] of imageIds.entries()) {
    const image = await imageValues(imageId).catch((error: unknown): ImageValues | null => {
      if (mayLack(slice, error)) return null
      throw error
    })
    signal.throwIfAborted()
    tell(flow, { type: 'imageLoaded' })
    if (image === null) continue
    if (image?.columns !== columns || image.rows !== rows) throw new Error('image_load_failed:size_mismatch')
    for (let row = 0; row < height; row++) {
      const from = (top + row) * columns + left
      const to = (read.length * height + row) * width
      for (let column = 0; column < width; column++) voxels[to + column] = image.values[from + column]!
    }
    read.push(slice)
  }
  return { voxels, read }
}

function finish(flow: Flow, { by, uids, first, total }: Plan, read: readonly number[], regions: readonly (Region | undefined)[]): void {
  const grown = new Map(read.flatMap((slice, index) => (regions[index] ? [[uids[slice]!, regions[index]] as const] : [])))
  const saved = lesionOf(flow.cell.lesions.getState(), flow)?.saved
  editLesion(flow.cell, flow.lesionId, (drawing) => grownInto(drawing, grown, { ...by, grownSlices: grown.size }, saved))
  const end = first + uids.length
  const goesOn = (regions[0] && first > 0) || (regions.at(-1) && end < total)
  const onSlices = read.filter((_, index) => regions[index])
  const beside = [onSlices[0]! - 1, onSlices.at(-1)! + 1]
  const leftOut = beside.filter((slice) => slice in uids && !read.includes(slice)).map((slice) => first + slice + 1)
  tell(flow, { type: 'grown', grownSlices: grown.size, cut: goesOn ? [first + 1, end] : null, leftOut })
}

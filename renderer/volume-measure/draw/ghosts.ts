/**
 * Fills in the slices between two outlined ones. The result is called a ghost until the user accepts it. Ghosts are
 * computed in workers, once for each pair of outlines, and are not shown before they are ready.
 */
import type { LesionSlice } from '../../../workers/lesions/body/body.ts'
import type { Region } from '../../../workers/lesions/region.ts'
import { runJob } from '../../../workers/lesions/run/run-job.ts'
import { endAll } from '../../ui/index.ts'
import { activeLesion, type ImageUid, type Lesion, type LesionDrawing } from '../../lesions/index.ts'
import { drawingOf, editLesion } from '../measured/edit-lesion.ts'
import { measuredIn, stackIn, unshowableIn, type MeasuredCell } from '../measured/measured-cell.ts'
import { gapsOf, type SliceGap } from '../measured/slice-gaps.ts'
import type { Stack } from '../measured/stack.ts'

/** The user must have paused for this long before ghosts are computed, since outlines change all the time while he draws. */
const REST_MS = 200

const made = new WeakMap<Region, WeakMap<Region, readonly (Region | undefined)[]>>()
const madeFor = ({ from, to }: SliceGap) => made.get(from.region)?.get(to.region)

/** Where an outline is drawn, there is no ghost, and none counts in a lesion without interpolation. */
export function ghostOn({ drawing, interpolates }: Pick<Lesion, 'drawing' | 'interpolates'>, stack: Stack, image: ImageUid): Region | undefined {
  if (!interpolates) return undefined
  const index = stack.indices.get(image) ?? -1
  const gap = gapsOf(drawing, stack).find(({ from, to }) => index > from.slice && index < to.slice)
  return gap && madeFor(gap)?.[index - gap.from.slice - 1]
}

/**
 * The drawing in which the ghosts of an earlier one have become outlines, on the images for which `isAccepted` answers true. Only those
 * count that are computed, and that still lie between the same outlines. What the user has drawn since wins over them.
 */
function withGhosts(drawing: LesionDrawing, stack: Stack, of: LesionDrawing, isAccepted: (image: ImageUid) => boolean): LesionDrawing {
  const isThere = ({ slice, region }: LesionSlice) => drawing.regions.get(stack.images[slice]!.uid) === region
  const all = gapsOf(of, stack).filter(({ from, to }) => isThere(from) && isThere(to)).flatMap((gap) =>
    (madeFor(gap) ?? []).flatMap((region, index) => (region ? [[stack.images[gap.from.slice + 1 + index]!.uid, region] as const] : [])))
  const ghosts = all.filter(([uid]) => isAccepted(uid))
  return ghosts.length > 0 ? { ...drawing, regions: new Map([...ghosts, ...drawing.regions]) } : drawing
}

async function makeGhosts(drawing: LesionDrawing, stack: Stack, signal?: AbortSignal): Promise<void> {
  const missing = gapsOf(drawing, stack).filter((gap) => !madeFor(gap))
  if (missing.length === 0) return
  const results = await runJob('between', missing.map(({ from, to, shares }) => ({ from: from.region, to: to.region, shares })), { signal })
  missing.forEach(({ from, to }, index) => made.set(from.region, (made.get(from.region) ?? new WeakMap()).set(to.region, results[index]!)))
}

/** Computes the ghosts anew whenever something is drawn in the cell. Answers a function that ends this. */
export function followGhosts(cell: MeasuredCell, onMade: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let running = new AbortController()
  async function make({ signal }: AbortController) {
    const { lesions, stack, ...list } = measuredIn(cell)
    const active = activeLesion({ lesions, ...list })
    for (const { drawing, interpolates } of [active, ...lesions.filter((lesion) => lesion !== active)]) {
      if (interpolates) await makeGhosts(drawing, stack, signal)
      onMade()
    }
  }
  const start = () => {
    running.abort()
    clearTimeout(timer)
    running = new AbortController()
    const { signal } = running
    timer = setTimeout(() => make(running).catch((error: unknown) => {
      if (!signal.aborted) console.error('[volumeMeasure] the slices between the outlines were not made:', error)
    }), REST_MS)
  }
  start()
  const unfollow = endAll([
    cell.listed.subscribe(start),
    cell.lesions.subscribe((now, before) => now.lesions !== before.lesions && start()),
  ])
  return () => {
    unfollow()
    running.abort()
    clearTimeout(timer)
  }
}

/** Makes outlines of the ghosts: of that on one image, or of all that the user can see. */
export async function acceptGhosts(cell: MeasuredCell, lesionId: string, image?: ImageUid): Promise<void> {
  const stack = stackIn(cell)
  const drawing = drawingOf(cell, lesionId)
  if (!drawing) return
  if (image === undefined) await makeGhosts(drawing, stack)
  const unshowable = unshowableIn(cell)
  editLesion(cell, lesionId, (now) => withGhosts(now, stack, drawing, (uid) => (image === undefined ? !unshowable.has(uid) : uid === image)))
}

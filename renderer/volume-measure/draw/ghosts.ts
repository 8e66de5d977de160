/**
 * Fills in the slices between two outlined ones. The result is called a ghost until the user accepts it. Ghosts are
 * computed in workers, once for each pair of outlines, and are not shown before they are ready.
 */
import { createStore } from 'zustand/vanilla'
import type { Region } from '../../../workers/lesions/region.ts'
import { runJob } from '../../../workers/lesions/run/run-job.ts'
import { endAll } from '../../ui/index.ts'
import { activeLesion, type ImageUid, type LesionDrawing } from '../../lesions/index.ts'
import { drawingOf, editLesion } from '../measured/edit-lesion.ts'
import { measuredIn, stackIn, type MeasuredCell } from '../measured/measured-cell.ts'
import { outlinedSlices } from '../measured/outlined-slices.ts'
import type { Stack } from '../measured/stack.ts'

type Gap = { readonly after: number; readonly from: Region; readonly to: Region; readonly shares: readonly number[] }

/** The user must have paused for this long before ghosts are computed, since outlines change all the time while he draws. */
const REST_MS = 200

const made = new WeakMap<Region, WeakMap<Region, readonly (Region | undefined)[]>>()
const madeFor = ({ from, to }: Gap) => made.get(from)?.get(to)

/** Changes whenever new ghosts are ready, for components that count them. */
export const ghostsMade = createStore(() => 0)

const gaps = new WeakMap<LesionDrawing['regions'], { readonly stack: Stack; readonly gaps: readonly Gap[] }>()

/** Finds the pairs of neighbouring outlines that have other slices between them. */
function gapsOf(drawing: LesionDrawing, stack: Stack): readonly Gap[] {
  const known = gaps.get(drawing.regions)
  if (known?.stack === stack) return known.gaps
  const outlined = outlinedSlices(drawing, stack)
  const found = outlined.slice(1).flatMap(({ slice, region }, index): Gap[] => {
    const before = outlined[index]!
    const steps = slice - before.slice
    const shares = Array.from({ length: steps - 1 }, (_, at) => (at + 1) / steps)
    return steps > 1 ? [{ after: before.slice, from: before.region, to: region, shares }] : []
  })
  gaps.set(drawing.regions, { stack, gaps: found })
  return found
}

export function ghostOn(drawing: LesionDrawing, stack: Stack, image: ImageUid): Region | undefined {
  const index = stack.indices.get(image) ?? -1
  const gap = gapsOf(drawing, stack).find(({ after, shares }) => index > after && index <= after + shares.length)
  return gap && madeFor(gap)?.[index - gap.after - 1]
}

/**
 * All ghosts of a lesion, or undefined until all are computed. A slice may have none if the outlines around it do not
 * overlap.
 */
export function ghostsOf(drawing: LesionDrawing, stack: Stack): ReadonlyMap<ImageUid, Region> | undefined {
  const ghosts = new Map<ImageUid, Region>()
  for (const gap of gapsOf(drawing, stack)) {
    const regions = madeFor(gap)
    if (!regions) return undefined
    regions.forEach((region, index) => region && ghosts.set(stack.images[gap.after + 1 + index]!.uid, region))
  }
  return ghosts
}

/**
 * The number of ghosts that the user has not accepted yet. Until they are computed, every slice between outlines counts
 * as one.
 */
export const filledInCount = (drawing: LesionDrawing, stack: Stack): number =>
  ghostsOf(drawing, stack)?.size ?? gapsOf(drawing, stack).reduce((sum, { shares }) => sum + shares.length, 0)

export async function makeGhosts(drawing: LesionDrawing, stack: Stack, signal?: AbortSignal): Promise<void> {
  const missing = gapsOf(drawing, stack).filter((gap) => !madeFor(gap))
  if (missing.length === 0) return
  const results = await runJob('between', missing.map(({ from, to, shares }) => ({ from, to, shares })), { signal })
  missing.forEach(({ from, to }, index) => made.set(from, (made.get(from) ?? new WeakMap()).set(to, results[index]!)))
  ghostsMade.setState((count) => count + 1, true)
}

/** Computes the ghosts anew whenever something is drawn in the cell. Answers a function that ends this. */
export function followGhosts(cell: MeasuredCell, onMade: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let running = new AbortController()
  async function make({ signal }: AbortController) {
    const { lesions, stack, interpolates, ...list } = measuredIn(cell)
    const active = activeLesion({ lesions, ...list })
    for (const { drawing } of interpolates ? [active, ...lesions.filter((lesion) => lesion !== active)] : []) {
      await makeGhosts(drawing, stack, signal)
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
    cell.lesions.subscribe((now, before) => {
      if (now.lesions !== before.lesions || now.interpolates !== before.interpolates) start()
    }),
  ])
  return () => {
    unfollow()
    running.abort()
    clearTimeout(timer)
  }
}

/** Makes outlines of the ghosts: of that on one image, or of all. */
export async function acceptGhosts(cell: MeasuredCell, lesionId: string, image?: ImageUid): Promise<void> {
  const stack = stackIn(cell)
  const drawing = drawingOf(cell, lesionId)
  if (!drawing) return
  if (image === undefined) await makeGhosts(drawing, stack)
  const one = image !== undefined && ghostOn(drawing, stack, image)
  const ghosts = image === undefined ? ghostsOf(drawing, stack) : new Map(one ? [[image, one]] : [])
  if (!ghosts || ghosts.size === 0) return
  // Outlines that the user has drawn meanwhile win over the ghosts.
  editLesion(cell, lesionId, (now) => ({ ...now, regions: new Map([...ghosts, ...now.regions]) }))
}

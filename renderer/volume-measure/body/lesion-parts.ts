/** Splits a lesion into separate parts and removes some of them. */
import { union } from '../../../workers/lesions/drawing/draw.ts'
import type { LesionPart } from '../../../workers/lesions/body/parts.ts'
import { areaOf, type Region } from '../../../workers/lesions/region.ts'
import { runJob } from '../../../workers/lesions/run/run-job.ts'
import { drawingOf, editLesion, forgetNote } from '../measured/edit-lesion.ts'
import type { ImageUid, LesionDrawing } from '../../lesions/index.ts'
import type { MeasuredCell } from '../measured/measured-cell.ts'
import { sliceVolumeOf } from '../measured/lesion-figures.ts'
import { outlinedSlices } from '../measured/outlined-slices.ts'
import type { Stack } from '../measured/stack.ts'

type PartsOfLesion = {
  /** The drawing that was split. The parts do not fit any other. */
  readonly drawing: LesionDrawing
  readonly stack: Stack
  /** The largest part comes first. */
  readonly parts: readonly LesionPart[]
}

/** Finds the separate parts of a lesion. Answers undefined if the lesion is too large to split. */
export async function partsOfLesion(drawing: LesionDrawing, stack: Stack, options?: Parameters<typeof runJob>[2]): Promise<PartsOfLesion | undefined> {
  const parts = await runJob('parts', outlinedSlices(drawing, stack), options)
  return parts && { drawing, stack, parts }
}

/** Outlines on images that are not in the stack were not split and stay. */
function onlyParts({ drawing, stack: { images, indices } }: PartsOfLesion, kept: readonly LesionPart[]): LesionDrawing {
  const found = new Map<ImageUid, Region[]>()
  for (const { slice, region } of kept.flatMap(({ slices }) => slices)) {
    const { uid } = images[slice]!
    found.set(uid, [...(found.get(uid) ?? []), region])
  }
  const regions = [...drawing.regions].flatMap(([uid, region]) => {
    const left = indices.has(uid) ? union(found.get(uid) ?? []) : region
    // What has lost nothing stays as it was drawn.
    return left ? [[uid, areaOf(left) === areaOf(region) ? region : left] as const] : []
  })
  return { ...drawing, regions: new Map(regions) }
}

/** The volume that the lesion would have with these parts alone. */
export const volumeOfPartsCm3 = (found: PartsOfLesion, parts: readonly LesionPart[], interpolates: boolean): number =>
  sliceVolumeOf({ drawing: onlyParts(found, parts), interpolates }, found.stack)?.volumeCm3 ?? 0

/**
 * Removes all other parts in one step of undo. If the lesion was changed since it was split, nothing is done and the
 * answer is false.
 */
export function keepParts(cell: MeasuredCell, lesionId: string, found: PartsOfLesion, kept: readonly LesionPart[]): boolean {
  if (drawingOf(cell, lesionId) !== found.drawing) return false
  editLesion(cell, lesionId, () => onlyParts(found, kept))
  forgetNote(cell, lesionId)
  return true
}

export type KeepLargest = 'removed' | 'onePart' | 'changed' | 'tooLarge' | 'empty'

/** Removes all parts but the one with the largest core. A lesion is thicker than what has leaked from it. */
export async function keepLargestPart(cell: MeasuredCell, lesionId: string, stack: Stack, options?: Parameters<typeof runJob>[2]): Promise<KeepLargest> {
  const drawing = drawingOf(cell, lesionId)
  if (!drawing) return 'empty'
  const found = await partsOfLesion(drawing, stack, { ...options, called: 'keepLargest' })
  if (!found) return 'tooLarge'
  const [first, ...others] = found.parts
  if (!first) return 'empty'
  if (others.length === 0) return 'onePart'
  const largest = others.reduce((best, part) => (part.core > best.core ? part : best), first)
  return keepParts(cell, lesionId, found, [largest]) ? 'removed' : 'changed'
}

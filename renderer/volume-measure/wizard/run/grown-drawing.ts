/** Combines outlines that have grown with those drawn by hand. */
import { union } from '../../../../workers/lesions/drawing/draw.ts'
import type { Region } from '../../../../workers/lesions/region.ts'
import type { Growth, ImageUid, Lesion, LesionDrawing } from '../../../lesions/index.ts'

/** Adds the grown outlines to those drawn before the lesion first grew, or saved as drawn by hand since. */
export function grownInto(drawing: LesionDrawing, grown: ReadonlyMap<ImageUid, Region>, grownBy: Growth, saved?: Lesion['saved']): LesionDrawing {
  const isSavedByHand = saved?.record.method === 'slice' && drawing.grownBy === saved.drawing.grownBy
  const kept = isSavedByHand ? drawing.regions : drawing.kept ?? drawing.regions
  const regions = new Map(kept)
  for (const [uid, region] of grown) regions.set(uid, union([...(kept.has(uid) ? [kept.get(uid)!] : []), region])!)
  return { ...drawing, kept, regions, grownOn: new Set(grown.keys()), grownBy }
}

/** Removes everything that was added since the lesion first grew. */
export function withoutGrown(drawing: LesionDrawing): LesionDrawing {
  const { kept, grownOn: _, grownBy: __, ...rest } = drawing
  return kept ? { ...rest, regions: kept } : drawing
}

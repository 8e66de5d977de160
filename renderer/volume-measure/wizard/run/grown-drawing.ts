/** Outlines that have grown beside those drawn by hand. */
import { union } from '../../../../workers/lesions/drawing/draw.ts'
import type { Region } from '../../../../workers/lesions/region.ts'
import type { ImageUid, Lesion, LesionDrawing } from '../../../lesions/index.ts'

const NOTHING: ReadonlyMap<ImageUid, Region> = new Map()

/** What was outlined before the first time stays. Of a result that was saved from here, nothing was. */
export function grownInto({ drawing, saved }: Pick<Lesion, 'drawing' | 'saved'>, grown: ReadonlyMap<ImageUid, Region>): LesionDrawing {
  const kept = drawing.kept ?? (saved?.record.method === 'auto' ? NOTHING : drawing.regions)
  const regions = new Map(kept)
  for (const [uid, region] of grown) regions.set(uid, union([...(kept.has(uid) ? [kept.get(uid)!] : []), region])!)
  return { ...drawing, kept, regions }
}

/** Takes back all that came since the lesion first grew. */
export function withoutGrown(drawing: LesionDrawing): LesionDrawing {
  const { kept, ...rest } = drawing
  return kept ? { ...rest, regions: kept } : drawing
}

/** Combines outlines that have grown with those drawn by hand. */
import { union } from '../../../../workers/lesions/drawing/draw.ts'
import type { Region } from '../../../../workers/lesions/region.ts'
import { NOT_KNOWN, type Growth, type ImageUid, type Lesion, type LesionDrawing } from '../../../lesions/index.ts'

/** The outlines that stay when a lesion grows again: those drawn before it first grew, and on further slices if they were saved slice by slice. */
function keptOf({ regions, kept = regions, grownOn, grownBy }: LesionDrawing, saved: Lesion['saved'] = null): ReadonlyMap<ImageUid, Region> {
  if (saved?.record.method !== 'slice' || saved.drawing.grownBy !== grownBy) return kept
  return kept === NOT_KNOWN ? regions : new Map([...[...regions].filter(([uid]) => !grownOn?.has(uid)), ...kept])
}

/** Adds the grown outlines to those that stay. */
export function grownInto(drawing: LesionDrawing, grown: ReadonlyMap<ImageUid, Region>, grownBy: Growth, saved?: Lesion['saved']): LesionDrawing {
  const kept = keptOf(drawing, saved)
  const regions = new Map(kept)
  for (const [uid, region] of grown) regions.set(uid, union([...(kept.has(uid) ? [kept.get(uid)!] : []), region])!)
  return { ...drawing, kept, regions, grownOn: new Set(grown.keys()), grownBy }
}

/** Removes everything that was added since the lesion first grew. */
export function withoutGrown(drawing: LesionDrawing): LesionDrawing {
  const { kept, grownOn: _, grownBy: __, ...rest } = drawing
  return kept ? { ...rest, regions: kept } : drawing
}

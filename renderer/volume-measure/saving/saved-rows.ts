/** Tells whether a saved lesion can be shown or opened in the series that a cell shows. */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { activeLesion, canAddLesion, isEmpty, type LesionList } from '../../lesions/index.ts'
import type { Stack } from '../measured/stack.ts'
import { namesImages, imagesOfSaved } from '../results/saved-images.ts'

export type SavedRowState = { readonly canShow: boolean; readonly why?: 'no_position' | 'not_loaded' | 'other_series' }

/** A lesion of another series is told as such first, since nothing else can make it usable here. */
export function savedRowState(record: VolumeResultRecord, seriesInstanceUID: string, { indices, spacingMm }: Stack): SavedRowState {
  if (record.seriesInstanceUID !== seriesInstanceUID) return { canShow: false, why: 'other_series' }
  if (!namesImages(record)) return { canShow: false, why: 'no_position' }
  // Saved lesions always have a known slice spacing. If the series has none yet, more of its images will be found.
  return spacingMm && imagesOfSaved(record).every((uid) => indices.has(uid)) ? { canShow: true } : { canShow: false, why: 'not_loaded' }
}

export const canEditSaved = ({ why }: SavedRowState): boolean => why !== 'other_series' && why !== 'not_loaded'

/**
 * How a saved lesion is opened: `open` only activates it, since the cell has it open already. `empty` opens it in a
 * lesion without a drawing, and `new` adds one to the list. Only when the list is full, `active` replaces the active
 * lesion.
 */
type WayToOpen = { readonly type: 'open' | 'empty' | 'active'; readonly lesionId: string } | { readonly type: 'new' }

export function wayToOpen({ id }: Pick<VolumeResultRecord, 'id'>, list: LesionList): WayToOpen {
  const open = list.lesions.find(({ recordId }) => recordId === id)
  if (open) return { type: isEmpty(open.drawing) ? 'empty' : 'open', lesionId: open.id }
  const active = activeLesion(list)
  if (isEmpty(active.drawing)) return { type: 'empty', lesionId: active.id }
  return canAddLesion(list) ? { type: 'new' } : { type: 'active', lesionId: active.id }
}

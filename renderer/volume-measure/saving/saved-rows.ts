/** What can be done with a saved lesion in the series that a cell shows. */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { activeLesion, canAddLesion, type LesionList } from '../../lesions/index.ts'
import type { Stack } from '../measured/stack.ts'
import { namesImages, imagesOfSaved } from '../results/saved-images.ts'
import { isEmpty } from './unsaved.ts'

export type SavedRowState = { readonly canShow: boolean; readonly why?: 'no_position' | 'not_loaded' | 'other_series' }

/** One from another series cannot be measured on here, whatever else it lacks. */
export function savedRowState(record: VolumeResultRecord, seriesInstanceUID: string, { indices, spacingMm }: Stack): SavedRowState {
  if (record.seriesInstanceUID !== seriesInstanceUID) return { canShow: false, why: 'other_series' }
  if (!namesImages(record)) return { canShow: false, why: 'no_position' }
  // It was measured between slices that lie somewhere, so that without a spacing there are more to come.
  return spacingMm && imagesOfSaved(record).every((uid) => indices.has(uid)) ? { canShow: true } : { canShow: false, why: 'not_loaded' }
}

export const canEditSaved = ({ why }: SavedRowState): boolean => why !== 'other_series' && why !== 'not_loaded'

/**
 * Where a saved lesion is opened: where it is open already, anew if nothing is left of it there; in the active lesion while
 * that is empty, else beside the others. Only where there is no room for another does it take the place of the active one.
 */
type WayToOpen = { readonly type: 'open' | 'empty' | 'active'; readonly lesionId: string } | { readonly type: 'new' }

export function wayToOpen({ id }: Pick<VolumeResultRecord, 'id'>, list: LesionList): WayToOpen {
  const open = list.lesions.find(({ saved }) => saved?.record.id === id)
  if (open) return { type: isEmpty(open.drawing) ? 'empty' : 'open', lesionId: open.id }
  const active = activeLesion(list)
  if (isEmpty(active.drawing)) return { type: 'empty', lesionId: active.id }
  return canAddLesion(list) ? { type: 'new' } : { type: 'active', lesionId: active.id }
}

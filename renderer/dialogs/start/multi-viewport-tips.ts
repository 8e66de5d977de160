import type { LayoutPreset } from '../../viewer/index.ts'
import { isMarked, mark } from '../../ui/index.ts'

const HIDDEN_KEY = 'orvelle.multiViewportTips.hidden.v1'

export const markMultiViewportTipsHidden = () => mark(HIDDEN_KEY)

/** The tips are shown each time that one cell becomes several, until the user has hidden them. */
export function shouldShowMultiViewportTips(previous: LayoutPreset, next: LayoutPreset): boolean {
  return previous === '1x1' && next !== '1x1' && !isMarked(HIDDEN_KEY)
}

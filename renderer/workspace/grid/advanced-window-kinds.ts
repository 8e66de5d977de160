/** The windows that the toolbar offers for the active series. A kind appears here once its window exists. */
import type { LucideIcon } from 'lucide-react'
import type { IndexSeries } from '#shared/study-index.ts'
import type { AdvancedWindowKind } from '#shared/window-records.ts'
import type { LocalText } from '../../session/index.ts'

type AdvancedWindowOffer = {
  readonly kind: AdvancedWindowKind
  readonly icon: LucideIcon
  readonly label: LocalText
  /** What the tooltip says while the window can be opened. */
  readonly hint: LocalText
  /** Why it cannot be opened for this series; nothing when it can. */
  readonly refusal: (series: IndexSeries) => LocalText | undefined
}

export const ADVANCED_WINDOWS: readonly AdvancedWindowOffer[] = []

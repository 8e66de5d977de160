/** The windows that the toolbar offers for the active series. A kind appears here once its window exists. */
import { Axis3d, type LucideIcon } from 'lucide-react'
import { checkSeriesEligibility, mprEligibilityErrorI18n } from '#shared/geometry/series-eligibility.ts'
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

/** No volume can be made of the series, for any of them. */
function volumeRefusal(series: IndexSeries): LocalText | undefined {
  const eligibility = checkSeriesEligibility(series)
  return eligibility.ok ? undefined : (t) => t(`viewer:mpr.errors.${eligibility.code}`, mprEligibilityErrorI18n(series.modality))
}

export const ADVANCED_WINDOWS: readonly AdvancedWindowOffer[] = [
  {
    kind: 'mpr',
    icon: Axis3d,
    label: (t) => t('viewer:toolStrip.tools.openMpr'),
    hint: (t) => t('viewer:toolStrip.tools.openMprActiveCell'),
    refusal: volumeRefusal,
  },
]

/** The windows that the toolbar offers for the active series. A kind appears here once its window exists. */
import { Axis3d, Rotate3d, Spline, type LucideIcon } from 'lucide-react'
import { ADVANCED_WINDOW_KINDS } from '#shared/windows/advanced-window-kinds.ts'
import { checkSeriesEligibility, mprEligibilityErrorI18n } from '#shared/studies/volume-eligibility.ts'
import { checkVolume3dEligibility, type Volume3dEligibility } from '#shared/studies/volume3d-eligibility.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import type { AdvancedWindowKind } from '#shared/windows/window-records.ts'
import type { LocalText } from '../../session/index.ts'

type AdvancedWindowOffer = {
  readonly kind: AdvancedWindowKind
  readonly icon: LucideIcon
  readonly label: LocalText
  /** What the tooltip says while the window can be opened. */
  readonly hint: LocalText
  /** Says why the window cannot be opened for this series. Answers undefined if it can. */
  readonly refusal: (series: IndexSeries) => LocalText | undefined
}

/** Says why no volume can be made of the series, which every advanced window needs. Answers undefined if one can. */
function volumeRefusal(series: IndexSeries, eligibility: Volume3dEligibility = checkSeriesEligibility(series)): LocalText | undefined {
  return eligibility.ok ? undefined : (t) => t(`viewer:mpr.errors.${eligibility.code}`, mprEligibilityErrorI18n(series.modality))
}

const OFFERS: readonly AdvancedWindowOffer[] = [
  {
    kind: 'mpr',
    icon: Axis3d,
    label: (t) => t('viewer:toolStrip.tools.openMpr'),
    hint: (t) => t('viewer:toolStrip.tools.openMprActiveCell'),
    refusal: (series) => volumeRefusal(series),
  },
  {
    kind: 'volume3d',
    icon: Rotate3d,
    label: (t) => t('viewer:toolStrip.tools.openVolume3d'),
    hint: (t) => t('viewer:toolStrip.tools.openVolume3dActiveCell'),
    refusal(series) {
      const eligibility = checkVolume3dEligibility(series)
      const isOther = !eligibility.ok && eligibility.code === 'unsupported_modality'
      return isOther ? (t) => t('viewer:toolStrip.tools.openVolume3dDisabledNotCt') : volumeRefusal(series, eligibility)
    },
  },
  {
    kind: 'curvedMpr',
    icon: Spline,
    label: (t) => t('viewer:toolStrip.tools.openCurvedMpr'),
    hint: (t) => t('viewer:toolStrip.tools.openCurvedMprActiveCell'),
    refusal: (series) => volumeRefusal(series),
  },
]

/** The advanced windows that this build of the program has. */
export const ADVANCED_WINDOWS = OFFERS.filter(({ kind }) => ADVANCED_WINDOW_KINDS[kind].refusal === undefined)

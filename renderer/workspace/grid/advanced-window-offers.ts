/** The windows that the toolbar offers for the active series. A kind appears here once its window exists. */
import { Axis3d, Rotate3d, Spline, type LucideIcon } from 'lucide-react'
import { ADVANCED_WINDOW_KINDS } from '#shared/windows/advanced-window-kinds.ts'
import { checkSeriesEligibility, mprEligibilityErrorI18n } from '#shared/studies/volume-eligibility.ts'
import { checkVolume3dEligibility, isSeriesInColour } from '#shared/studies/volume3d-eligibility.ts'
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
function volumeRefusal(series: IndexSeries): LocalText | undefined {
  const eligibility = checkSeriesEligibility(series)
  return eligibility.ok ? undefined : (t) => t(`viewer:mpr.errors.${eligibility.code}`, mprEligibilityErrorI18n(series.modality))
}

/** Says the same of the 3-D window, which needs more than a volume. */
function volume3dRefusal(series: IndexSeries): LocalText | undefined {
  const eligibility = checkVolume3dEligibility(series)
  if (eligibility.ok) return undefined
  const { code } = eligibility
  if (code === 'unsupported_modality') return (t) => t('viewer:toolStrip.tools.openVolume3dDisabledNotCt')
  return (t) => t(`viewer:mpr.errors.${code}`, mprEligibilityErrorI18n(series.modality))
}

function curvedMprRefusal(series: IndexSeries): LocalText | undefined {
  return volumeRefusal(series) ?? (isSeriesInColour(series) ? (t) => t('viewer:mpr.errors.in_colour') : undefined)
}

const OFFERS: readonly AdvancedWindowOffer[] = [
  {
    kind: 'mpr',
    icon: Axis3d,
    label: (t) => t('viewer:toolStrip.tools.openMpr'),
    hint: (t) => t('viewer:toolStrip.tools.openMprActiveCell'),
    refusal: volumeRefusal,
  },
  {
    kind: 'volume3d',
    icon: Rotate3d,
    label: (t) => t('viewer:toolStrip.tools.openVolume3d'),
    hint: (t) => t('viewer:toolStrip.tools.openVolume3dActiveCell'),
    refusal: volume3dRefusal,
  },
  {
    kind: 'curvedMpr',
    icon: Spline,
    label: (t) => t('viewer:toolStrip.tools.openCurvedMpr'),
    hint: (t) => t('viewer:toolStrip.tools.openCurvedMprActiveCell'),
    refusal: curvedMprRefusal,
  },
]

/** The advanced windows that this build of the program has. */
export const ADVANCED_WINDOWS = OFFERS.filter(({ kind }) => ADVANCED_WINDOW_KINDS[kind].refusal === undefined)

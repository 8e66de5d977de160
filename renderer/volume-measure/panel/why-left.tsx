import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Notice } from '../../ui/index.ts'
import { measuredIn } from '../measured/measured-cell.ts'
import { filledInCount } from '../measured/slice-gaps.ts'
import { savedOf } from '../results/study-results.ts'
import { namesIn } from '../saving/build-record.ts'
import type { Unsaved } from '../saving/leaving.ts'
import { saves } from '../saving/save-lesions.ts'
import { methodOf, savedElsewhere, whyNotSavable } from '../saving/unsaved.ts'

/** Explains why a lesion could not be saved. */
export function WhyLeft({ cell, lesion }: Unsaved) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const error = useStore(saves, ({ errors }) => errors.get(lesion.id))
  const measured = measuredIn(cell)
  const isAbc = methodOf(lesion) === 'abc'
  const reasons = {
    filledIn: t('result.acceptInterpolatedNote', { count: filledInCount(lesion, measured.stack) }),
    incomplete: t(isAbc ? 'abc.resultPending' : 'slice.resultPending'),
    noPixelSpacing: t(isAbc ? 'abc.noPixelSpacing' : 'slice.noPixelSpacing'),
    noSliceSpacing: t('errors.insufficient_geometry'),
  }
  const hindrance = whyNotSavable(lesion, measured.stack)
  const isElsewhere = savedElsewhere(lesion, savedOf(measured.series)) !== undefined
  const why = hindrance ? reasons[hindrance] : isElsewhere ? t('result.elsewhere.left') : t(`result.saveError.${error ?? 'write_failed'}`)
  return <Notice tone="error">{`${namesIn(measured).get(lesion.id)}: ${why}`}</Notice>
}

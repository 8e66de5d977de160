import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { isolated, Notice } from '../../ui/index.ts'
import { measuredIn } from '../measured/measured-cell.ts'
import { savedOf } from '../results/study-results.ts'
import { nameOf } from '../saving/build-record.ts'
import type { Unsaved } from './unsaved-in.ts'
import { saves } from '../saving/save-lesions.ts'
import { savedElsewhere } from '../saving/unsaved.ts'
import { saveErrorText, whyNotSavableText } from '../saving/why-not-savable.ts'

/** Explains why a lesion could not be saved. `reason` is one that only the caller knows. */
export function WhyLeft({ cell, lesion, reason }: Unsaved & { readonly reason?: string | undefined }) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const error = useStore(saves, ({ errors }) => errors.get(lesion.id))
  const measured = measuredIn(cell)
  const results = savedOf(measured.series)
  const isElsewhere = savedElsewhere(lesion, results) !== undefined
  const why = whyNotSavableText(lesion, measured.stack) ?? reason ?? (isElsewhere ? t('result.elsewhere.left') : saveErrorText(error ?? 'write_failed', lesion, results))
  return <Notice tone="error">{`${isolated(nameOf(lesion))}: ${why}`}</Notice>
}

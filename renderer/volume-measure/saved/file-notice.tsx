import { useTranslation } from 'react-i18next'
import { Button, Notice } from '../../ui/index.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { useStudyResults } from '../saving/use-results.ts'

/** Tells the user if saved lesions could not be read. */
export function FileNotice({ studyInstanceUID }: { readonly studyInstanceUID: string }) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const { notice, loadError } = useStudyResults(studyInstanceUID)
  if (!notice || notice === 'missing') return null
  return (
    <Notice tone="warning" action={loadError && <Button onClick={() => void resultsOfStudy(studyInstanceUID).reload()}>{t('retryMask')}</Button>}>
      {t(`saved.notice.${notice}`)}
    </Notice>
  )
}

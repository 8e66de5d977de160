import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { Button } from '../../ui/index.ts'
import styles from './load-status.module.css'
import { loadErrorKey } from './load-error.ts'
import type { SeriesLoader } from './series-loader.ts'
import { useLongWait } from './use-long-wait.ts'

type LoadStatusProps = {
  readonly loader: SeriesLoader
  readonly instances: readonly InstanceRecord[]
  readonly onTryAgain: () => void
}

/** In place of the image until there is one. */
export function LoadStatus({ loader, instances, onTryAgain }: LoadStatusProps) {
  const { t } = useTranslation(['viewer', 'common'])
  const phase = useStore(loader.state, (state) => state.phase)
  const errorKey = useStore(loader.state, ({ failure }) => loadErrorKey(failure))
  const isLongWait = useLongWait(phase === 'loading')
  if (phase === 'ready' || (phase === 'loading' && !isLongWait)) return null
  const text = {
    idle: '—',
    loading: t('viewport.loadingSeries'),
    error: t(errorKey === 'sourceChanged' ? 'common:scan.fileChanged' : instances.some(isDisplayableInstance) ? `viewport.${errorKey}` : 'viewport.noImages'),
  }[phase]
  return (
    <div role={phase === 'error' ? 'alert' : 'status'} className={styles.status}>
      {text}
      {phase === 'error' && ['lateImage', 'sourceChanged'].includes(errorKey) && <Button onClick={onTryAgain}>{t('viewport.tryAgain')}</Button>}
    </div>
  )
}

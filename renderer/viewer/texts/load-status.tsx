import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { isDisplayableInstance } from '#shared/images/instance-predicates.ts'
import { Button } from '../../ui/index.ts'
import type { Cell } from '../cell/cell.ts'
import { useInstances } from '../cell/use-cell.ts'
import { loadErrorKey } from '../loading/load-error.ts'
import { useLongWait } from '../loading/use-long-wait.ts'
import styles from './load-status.module.css'

/** These may have passed by now: a drive was slow or is connected again, or the files are back or copied to their ends. */
const MAY_PASS: readonly string[] = ['lateImage', 'sourceChanged', 'failedLoad', 'damagedImage', 'noPixels']

/** Stands in place of the image until there is one, and says what is happening or what went wrong. */
export function LoadStatus({ cell }: { readonly cell: Cell }) {
  const { t } = useTranslation(['viewer', 'common'])
  const { loader } = cell
  const instances = useInstances(cell)
  const phase = useStore(loader.state, (state) => state.phase)
  const errorKey = useStore(loader.state, ({ failure }) => loadErrorKey(failure))
  const isLongWait = useLongWait(phase === 'loading')
  if (phase === 'ready' || (phase === 'loading' && !isLongWait)) return null
  const hasImages = instances.some(isDisplayableInstance)
  const text = {
    idle: '—',
    loading: t('viewport.loadingSeries'),
    error: t(errorKey === 'sourceChanged' ? 'common:scan.fileChanged' : hasImages ? `viewport.${errorKey}` : 'viewport.noImages'),
  }[phase]
  return (
    <div role={phase === 'error' ? 'alert' : 'status'} className={`viewerOverlay ${styles.status}`}>
      {text}
      {phase === 'error' && hasImages && MAY_PASS.includes(errorKey) && <Button onClick={cell.tryAgain}>{t('viewport.tryAgain')}</Button>}
    </div>
  )
}

import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { WorkToLose } from '../../leaving/index.ts'
import { Button, Notice } from '../../ui/index.ts'
import styles from './clear-local-data.module.css'

type ClearLocalDataProps = { readonly onClear: () => Promise<void>; readonly onCleared: () => void }

/** Tells the user what will be deleted and what will stay, before anything is deleted. */
export function ClearLocalData({ onClear, onCleared }: ClearLocalDataProps) {
  const { t } = useTranslation()
  const [isAsking, setIsAsking] = useState(false)
  const [isClearing, setIsClearing] = useState(false)
  const [hasFailed, setHasFailed] = useState(false)

  const clear = async () => {
    setHasFailed(false)
    setIsClearing(true)
    try {
      await onClear()
      onCleared()
    } catch {
      setHasFailed(true)
    } finally {
      setIsClearing(false)
    }
  }

  if (!isAsking) {
    return (
      <Button variant="quiet" icon={<Trash2 />} className={styles.ask ?? ''} onClick={() => setIsAsking(true)}>
        {t('about.clearLocalData')}
      </Button>
    )
  }
  return (
    // A new function each time, so that the buttons also come into sight again below a message.
    <section ref={(panel) => panel?.scrollIntoView({ block: 'end' })} className={styles.panel}>
      <h3>{t('about.clearLocalDataTitle')}</h3>
      <p>{t('about.clearLocalDataWarning')}</p>
      <WorkToLose />
      {hasFailed && <Notice tone="error">{t('about.clearLocalDataFailed')}</Notice>}
      <div>
        <Button disabled={isClearing} autoFocus onClick={() => setIsAsking(false)}>
          {t('about.clearLocalDataCancel')}
        </Button>
        <Button variant="danger" disabled={isClearing} onClick={() => void clear()}>
          {t('about.clearLocalDataConfirm')}
        </Button>
      </div>
    </section>
  )
}

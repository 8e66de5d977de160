import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { allWork, holdsAny, type HeldWork, type WorkKind } from '#shared/windows/held-work.ts'
import { heldWork } from './held-work.ts'
import styles from './leaving.module.css'

/** Names each kind of work, and how much there is of it. */
export function WorkList({ work }: { readonly work: HeldWork }) {
  const { t } = useTranslation()
  return (
    <ul className={styles.work}>
      {Object.entries(allWork(work)).map(([kind, count]) => <li key={kind}>{t(`leave.work.${kind as WorkKind}`, { count })}</li>)}
    </ul>
  )
}

/** What is lost when the studies of all windows close. For a question that is asked in another place than the one before leaving. */
export function WorkToLose() {
  const { t } = useTranslation()
  const { here, inAdvancedWindow } = useStore(heldWork)
  const [elsewhere, setElsewhere] = useState<HeldWork>({})
  useEffect(() => void vexa.workInOtherWindows().then(setElsewhere), [])
  const work = allWork(here, inAdvancedWindow, elsewhere)
  if (!holdsAny(work)) return null
  return (
    <div>
      <p>{t('leave.cleared')}</p>
      <WorkList work={work} />
    </div>
  )
}

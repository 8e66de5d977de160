import { TriangleAlert } from 'lucide-react'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Button, Dialog } from '../../ui/index.ts'
import { cancelLeave, discardAndLeave, pendingLeave, saveAndLeave, type Unsaved } from '../saving/leaving.ts'
import styles from './panel.module.css'
import { WhyLeft } from './why-left.tsx'

/** Asks about unsaved lesions before an action that would lose them. The window needs it once. */
export function LeaveDialog() {
  const leave = useStore(pendingLeave, (pending) => pending.leave)
  return leave && <Question isSaving={leave.isSaving} left={leave.left} />
}

function Question({ isSaving, left }: { readonly isSaving: boolean; readonly left: readonly Unsaved[] }) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.unsaved' })
  const [titleId, textId] = [useId(), useId()]
  return (
    <Dialog
      alert={{ titleId, textId }}
      title={<span className={styles.warning}><TriangleAlert aria-hidden />{t('title')}</span>}
      onClose={cancelLeave}
      closesOnBackdrop={false}
      actions={
        <>
          <Button onClick={cancelLeave}>{t('cancel')}</Button>
          <Button disabled={isSaving} onClick={discardAndLeave}>{t('discard')}</Button>
          <Button variant="primary" data-first-stop disabled={isSaving} onClick={() => void saveAndLeave()}>{t('save')}</Button>
        </>
      }
    >
      <p id={textId}>{t('message')}</p>
      <div className={styles.left}>
        {left.map((unsaved) => <WhyLeft key={unsaved.lesion.id} {...unsaved} />)}
      </div>
    </Dialog>
  )
}

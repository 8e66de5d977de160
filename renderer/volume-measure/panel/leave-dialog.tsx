import { TriangleAlert } from 'lucide-react'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Button, Dialog, Notice } from '../../ui/index.ts'
import { cancelLeave, discardAndLeave, isSavedOnScreenOnly, pendingLeave, saveAndLeave, type PendingLeave } from '../saving/leaving.ts'
import styles from './panel.module.css'
import { WhyLeft } from './why-left.tsx'

/** Asks about unsaved lesions before an action that would lose them. The window needs it once. */
export function LeaveDialog() {
  const leave = useStore(pendingLeave, (pending) => pending.leave)
  return leave && <Question leave={leave} />
}

function Question({ leave }: { readonly leave: PendingLeave }) {
  const { isSaving, isClosing, left, refused } = leave
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const [titleId, textId] = [useId(), useId()]
  return (
    <Dialog
      alert={{ titleId, textId }}
      title={<span className={styles.warning}><TriangleAlert aria-hidden />{t('unsaved.title')}</span>}
      onClose={cancelLeave}
      closesOnBackdrop={false}
      actions={
        <>
          <Button onClick={cancelLeave}>{t('unsaved.cancel')}</Button>
          <Button disabled={isSaving} onClick={discardAndLeave}>{t('unsaved.discard')}</Button>
          <Button variant="primary" data-first-stop disabled={isSaving} onClick={() => void saveAndLeave()}>{t('unsaved.save')}</Button>
        </>
      }
    >
      <p id={textId}>{t('unsaved.message')}</p>
      <div className={styles.left}>
        {isSavedOnScreenOnly(leave) && <Notice tone="warning">{t(isClosing ? 'unsaved.switchesOn' : 'result.notRemembered')}</Notice>}
        {refused && <Notice tone="error">{t(`result.saveError.${refused}`)}</Notice>}
        {left.map((unsaved) => <WhyLeft key={unsaved.lesion.id} {...unsaved} />)}
      </div>
    </Dialog>
  )
}

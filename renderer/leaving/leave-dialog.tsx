import { TriangleAlert } from 'lucide-react'
import { useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { holdsAny, type WorkKind } from '#shared/windows/held-work.ts'
import { Button, Dialog } from '../ui/index.ts'
import { cancelLeave, discardAndLeave, pendingLeave, saveAndLeave, toAskAbout, type PendingLeave } from './ask-to-leave.ts'
import { stopAskingAboutDrawings } from './drawings-question.ts'
import { heldWork } from './held-work.ts'
import styles from './leaving.module.css'
import { isDrawing } from './what-goes.ts'
import { WorkList } from './work-list.tsx'

type LeaveDialogProps = {
  /** Whether the window takes pictures that leave out arrows and words. */
  readonly hasSnapshots?: boolean
}

/** Asks before an action that would lose what the user has made. Each window needs it once. */
export function LeaveDialog({ hasSnapshots = false }: LeaveDialogProps) {
  const leave = useStore(pendingLeave, (pending) => pending.leave)
  return leave && <Question leave={leave} hasSnapshots={hasSnapshots} />
}

function Question({ leave, hasSnapshots }: Required<LeaveDialogProps> & { readonly leave: PendingLeave }) {
  const { t } = useTranslation(['common', 'viewer'])
  const [titleId, textId] = [useId(), useId()]
  const [isUnasked, setUnasked] = useState(false)
  // An export may end while the user reads.
  const { here } = useStore(heldWork)
  const { left, isSaving, lesions } = leave
  const { lesions: unsaved, ...others } = toAskAbout(leave)
  const canSave = isSaving || unsaved !== undefined
  const hasDrawings = Object.keys(others).some((kind) => isDrawing(kind as WorkKind))
  const answer = (act: () => void) => () => {
    if (isUnasked) stopAskingAboutDrawings()
    act()
  }
  return (
    <Dialog
      alert={{ titleId, textId }}
      title={<><TriangleAlert aria-hidden />{t(canSave ? 'viewer:volumeMeasure.unsaved.title' : 'leave.title')}</>}
      onClose={cancelLeave}
      closesOnBackdrop={false}
      actions={canSave ? (
        <>
          <Button onClick={answer(cancelLeave)}>{t('viewer:volumeMeasure.unsaved.cancel')}</Button>
          <Button disabled={isSaving} onClick={answer(discardAndLeave)}>{t('viewer:volumeMeasure.unsaved.discard')}</Button>
          <Button variant="primary" data-first-stop disabled={isSaving} onClick={answer(() => void saveAndLeave())}>
            {t('viewer:volumeMeasure.unsaved.save')}
          </Button>
        </>
      ) : (
        <>
          <Button onClick={answer(discardAndLeave)}>{t(left === 'planes' ? 'leave.rebuild' : 'leave.leave')}</Button>
          <Button variant="primary" data-first-stop onClick={answer(cancelLeave)}>{t(left === 'planes' ? 'leave.keepPlanes' : 'leave.stay')}</Button>
        </>
      )}
    >
      <div id={textId} className={styles.text}>
        {canSave && <p>{t('viewer:volumeMeasure.unsaved.message')}</p>}
        {holdsAny(others) && (
          <div>
            <p>{t(canSave ? 'leave.besideLesions' : left === 'planes' ? 'leave.withPlanes' : 'leave.message')}</p>
            <WorkList work={others} />
          </div>
        )}
        {hasDrawings && <p>{t(hasSnapshots && (here.arrows || here.notes) ? 'leave.keepLabels' : 'leave.keepDrawings')}</p>}
      </div>
      <div className={styles.notes}>{lesions?.notes}</div>
      {hasDrawings && (
        <label className={styles.choice}>
          <input type="checkbox" checked={isUnasked} onChange={({ target }) => setUnasked(target.checked)} />
          {t('leave.dontAskAgain')}
        </label>
      )}
    </Dialog>
  )
}

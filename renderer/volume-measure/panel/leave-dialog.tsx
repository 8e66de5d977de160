import { TriangleAlert } from 'lucide-react'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Button, Dialog, Notice } from '../../ui/index.ts'
import { filledInCount } from '../draw/ghosts.ts'
import { cellLesions } from '../lesions/cell-lesions.ts'
import { cancelLeave, discardAndLeave, pendingLeave, saveAndLeave, type Unsaved } from '../saving/leaving.ts'
import { saves } from '../saving/save-lesions.ts'
import { methodOf, whyNotSavable } from '../saving/unsaved.ts'
import styles from './panel.module.css'

/** Once per window: whatever would lose a lesion waits for the answer. */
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
          <Button look="primary" data-first-stop disabled={isSaving} onClick={() => void saveAndLeave()}>{t('save')}</Button>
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

function WhyLeft({ viewportId, lesion }: Unsaved) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const error = useStore(saves, ({ errors }) => errors.get(lesion.id))
  const cell = cellLesions(viewportId).getState()
  const count = cell.interpolates ? filledInCount(lesion.drawing, cell.stack) : 0
  const isAbc = methodOf(lesion) === 'abc'
  const reasons = {
    filledIn: t('result.acceptInterpolatedNote', { count }),
    incomplete: t(isAbc ? 'abc.resultPending' : 'slice.resultPending'),
    noPixelSpacing: t(isAbc ? 'abc.noPixelSpacing' : 'slice.noPixelSpacing'),
    noSliceSpacing: t('errors.insufficient_geometry'),
  }
  const hindrance = whyNotSavable(lesion, cell, count)
  const why = hindrance ? reasons[hindrance] : t(`result.saveError.${error ?? 'write_failed'}`)
  return <Notice tone="error">{`${lesion.saved?.record.name ?? t('result.defaultName', { n: lesion.n })}: ${why}`}</Notice>
}

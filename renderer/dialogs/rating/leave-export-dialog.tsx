/*
 * Shows the question that askToLeaveExport has put into the `leaveExport` store, and nothing while
 * there is none. Both answers clear the store, which takes the dialog away. Closing the dialog
 * without a button counts as staying.
 */
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Button, Dialog } from '../../ui/index.ts'
import { leaveExport } from './leave-export.ts'

export function LeaveExportDialog() {
  const { t } = useTranslation('common', { keyPrefix: 'exportProgress.leave' })
  const [titleId, textId] = [useId(), useId()]
  const question = useStore(leaveExport, (state) => state.question)
  // The hooks stand above this return because React needs the same ones in each render.
  if (!question) return null
  return (
    <Dialog
      alert={{ titleId, textId }}
      title={t('title')}
      onClose={question.stay}
      closesOnBackdrop={false}
      actions={
        <>
          <Button onClick={question.close}>{t('close')}</Button>
          <Button variant="primary" data-first-stop onClick={question.stay}>{t('stay')}</Button>
        </>
      }
    >
      <p id={textId}>{t('message')}</p>
    </Dialog>
  )
}

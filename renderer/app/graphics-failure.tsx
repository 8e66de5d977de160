/*
 * Listens for two window events of the imaging code and treats them differently. A reset is only
 * counted as an error of the given area, while a final failure opens the dialog. Closing the
 * dialog clears the state, so another failure event opens it again.
 */
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { reportUsage, type ErrorArea } from '../analytics/index.ts'
import { WEBGL_RECOVERY_FAILED_EVENT, WEBGL_RECOVERY_RESET_EVENT } from '../imaging/index.ts'
import { Button, Dialog } from '../ui/index.ts'

/** Tells the user that the graphics have failed for good. Everything else still works, so the user chooses when to reload. */
export function GraphicsFailureDialog({ area }: { readonly area: ErrorArea }) {
  const { t } = useTranslation('common')
  const [failed, setFailed] = useState(false)
  useEffect(() => {
    const fail = () => setFailed(true)
    const count = () => reportUsage({ type: 'appError', area, code: 'webgl_context_lost' })
    window.addEventListener(WEBGL_RECOVERY_FAILED_EVENT, fail)
    window.addEventListener(WEBGL_RECOVERY_RESET_EVENT, count)
    // Removal needs the very functions that were added. Without it, a changed area would leave the
    // old listener counting too, and one reset would be reported twice.
    return () => {
      window.removeEventListener(WEBGL_RECOVERY_FAILED_EVENT, fail)
      window.removeEventListener(WEBGL_RECOVERY_RESET_EVENT, count)
    }
  }, [area])
  if (!failed) return null
  return (
    <Dialog
      title={t('graphicsFailure.title')}
      onClose={() => setFailed(false)}
      actions={
        <>
          <Button onClick={() => setFailed(false)}>{t('graphicsFailure.later')}</Button>
          <Button variant="primary" onClick={() => location.reload()}>
            {t('pageFailure.reload')}
          </Button>
        </>
      }
    >
      {t('graphicsFailure.text')}
    </Dialog>
  )
}

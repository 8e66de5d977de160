import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { WEBGL_RECOVERY_FAILED_EVENT } from '../imaging/index.ts'
import { Button, Dialog } from '../ui/index.ts'

/** The graphics gave up for good. Everything else still works, so the user chooses when to reload. */
export function GraphicsFailureDialog() {
  const { t } = useTranslation('common')
  const [failed, setFailed] = useState(false)
  useEffect(() => {
    const fail = () => setFailed(true)
    window.addEventListener(WEBGL_RECOVERY_FAILED_EVENT, fail)
    return () => window.removeEventListener(WEBGL_RECOVERY_FAILED_EVENT, fail)
  }, [])
  if (!failed) return null
  return (
    <Dialog
      title={t('graphicsFailure.title')}
      onClose={() => setFailed(false)}
      actions={
        <>
          <Button onClick={() => setFailed(false)}>{t('graphicsFailure.later')}</Button>
          <Button look="primary" onClick={() => location.reload()}>
            {t('pageFailure.reload')}
          </Button>
        </>
      }
    >
      {t('graphicsFailure.text')}
    </Dialog>
  )
}

import { Camera } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { IconButton, MessageModal } from '../../ui/index.ts'
import { pictureOfViews, savePicture } from '../../volume-window/index.ts'
import { curve } from '../state/centerline.ts'
import { CPR_PANEL_ID } from '../views/curved-mpr-viewport-grid.tsx'

/** Around the images. */
const BACKGROUND = '#050505'

async function exportCprViewportPng(): Promise<string | undefined> {
  const picture = await pictureOfViews(document.getElementById(CPR_PANEL_ID)!, BACKGROUND)
  if (!picture) throw new Error('There is nothing to be seen')
  const reply = await savePicture(picture, `Orvelle_CPR_viewport_${new Date().toISOString().slice(0, 10)}`)
  return 'error' in reply ? reply.error : undefined
}

/** The strips and the cross-section as they are on screen, as a file. */
export function ExportButton() {
  const { t } = useTranslation(['viewer', 'common'])
  const hasImages = useStore(curve, ({ bundle }) => bundle !== null)
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string>()
  const save = async () => {
    setBusy(true)
    try {
      setFailure(await exportCprViewportPng())
    } catch (error) {
      console.error('The images could not be exported:', error)
      setFailure(t('common:exportErrors.captureViewportFailed'))
    } finally {
      setBusy(false)
    }
  }
  return (
    <>
      <IconButton
        label={t('curvedMpr.exportPng')} caption={t('curvedMpr.exportPng')} icon={<Camera />}
        disabled={!hasImages || isBusy} onClick={() => void save()}
      />
      {failure !== undefined && (
        <MessageModal tone="error" title={t('common:scan.exportFailedTitle')} message={failure} onClose={() => setFailure(undefined)} />
      )}
    </>
  )
}

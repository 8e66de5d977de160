import { Camera } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { IconButton } from '../../ui/index.ts'
import { pictureOfViews, savePicture, usePictureExport } from '../../volume-window/index.ts'
import { curve } from '../state/centerline.ts'
import { CPR_PANEL_ID } from '../views/curved-mpr-viewport-grid.tsx'

/** The colour between the images. */
const BACKGROUND = '#050505'

const pictureOfImages = () => pictureOfViews(document.getElementById(CPR_PANEL_ID)!, BACKGROUND)

async function exportCprViewportPng(picture: HTMLCanvasElement): Promise<string | undefined> {
  const reply = await savePicture(picture, 'Orvelle_CPR_viewport')
  return 'error' in reply ? reply.error : undefined
}

/** Saves the strips and the cross-section as a picture file, as they are on screen. */
export function ExportButton() {
  const { t } = useTranslation('viewer')
  const hasImages = useStore(curve, ({ bundle }) => bundle !== null)
  const { isBusy, run, failure } = usePictureExport(pictureOfImages)
  return (
    <>
      <IconButton
        label={t('curvedMpr.exportPng')} caption={t('curvedMpr.exportPng')} icon={<Camera />}
        disabled={!hasImages || isBusy} onClick={() => void run(exportCprViewportPng)}
      />
      {failure}
    </>
  )
}

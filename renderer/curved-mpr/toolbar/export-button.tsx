import { Camera } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../ui/index.ts'
import { pictureOfViews, savePicture, usePictureExport } from '../../volume-window/index.ts'
import { CPR_PANEL_ID } from '../views/curved-mpr-viewport-grid.tsx'

/** The colour between the images. */
const BACKGROUND = '#050505'

const pictureOfImages = () => pictureOfViews(document.getElementById(CPR_PANEL_ID)!, BACKGROUND)

async function exportCprViewportPng(picture: HTMLCanvasElement): Promise<string | undefined> {
  const reply = await savePicture(picture, 'Orvelle_CPR_viewport')
  return 'error' in reply ? reply.error : undefined
}

/** Saves the strips and the cross-section as a picture file, as they are on screen. */
export function ExportButton({ hasImages }: { readonly hasImages: boolean }) {
  const { t } = useTranslation('viewer')
  const { isBusy, run, message } = usePictureExport(pictureOfImages)
  return (
    <>
      <IconButton
        label={t('curvedMpr.exportPng')} caption={t('curvedMpr.exportPng')} icon={<Camera />}
        disabled={!hasImages || isBusy} onClick={() => void run(exportCprViewportPng)}
      />
      {message}
    </>
  )
}

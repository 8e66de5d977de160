/*
 * Offers saving and printing of one picture, which `pictureOfPlanes` makes. Both entries go
 * through the same `run`, so they share one busy state and one message, and both are disabled
 * while an export is under way.
 */
import { Camera, Printer } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Menu, MenuItem } from '../../ui/index.ts'
import { MenuButton, printPicture, savePicture, usePictureExport } from '../../volume-window/index.ts'
import { mprArrangement } from '../grid/layouts.ts'
import { pictureOfPlanes } from './planes-picture.ts'

/** Saves or prints the planes as they are on screen. */
export function ExportMenu() {
  const { t } = useTranslation('viewer')
  const { isBusy, run, message } = usePictureExport(pictureOfPlanes)
  // Like `print`, this answers undefined on success and otherwise the text of the error.
  const save = async (picture: HTMLCanvasElement) => {
    // The arrangement is read at the time of saving. A maximized plane names the file: with
    // `axial` maximized the name ends in `_axial`, and with none maximized and the preset `2x1` it
    // ends in `_2x1`.
    const { preset, maximized } = mprArrangement.getState()
    const reply = await savePicture(picture, `Orvelle_mpr_${maximized ?? preset}`)
    return 'error' in reply ? reply.error : undefined
  }
  const print = async (picture: HTMLCanvasElement) =>
    (await printPicture(picture, t('mpr.export.printTitle'))) ? undefined : t('mpr.export.printUnavailable')
  const busyHint = isBusy ? t('mpr.export.busy') : undefined
  return (
    <>
      <Menu
        id="mpr-export-menu"
        label={t('mpr.export.menuTitle')}
        width={220}
        trigger={<MenuButton label={t('mpr.export.menuTitle')} icon={<Camera />} />}
      >
        <MenuItem icon={<Camera />} disabled={isBusy} hint={busyHint} onSelect={() => void run(save)}>
          {t('mpr.export.snapshot')}
        </MenuItem>
        <MenuItem icon={<Printer />} disabled={isBusy} hint={busyHint} onSelect={() => void run(print)}>
          {t('mpr.export.print')}
        </MenuItem>
      </Menu>
      {message}
    </>
  )
}

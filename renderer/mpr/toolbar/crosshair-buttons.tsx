/*
 * Shows the crosshair toggle as a button, with a menu beside it for centring, syncing and the
 * auto-centre switch. What is pressed or checked comes from the `mprControls` store, and the
 * switch writes its new value straight back there.
 */
import { Crosshair } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { IconButton, Menu, MenuItem, MenuSwitch } from '../../ui/index.ts'
import { MoreButton, SplitButton } from '../../volume-window/index.ts'
import { mprControls, toggleMprCrosshairsVisible } from '../engine/controls.ts'
import { resetMprView, syncMprCrosshairsFromCameras } from '../engine/crosshairs.ts'
import { mprArrangement } from '../grid/layouts.ts'

/**
 * The sync entry reads the active plane with `getState()` when it is chosen. The component
 * therefore works on the plane that is active at that moment, without being drawn again each time
 * another plane becomes active.
 */
export function CrosshairButtons() {
  const { t } = useTranslation('viewer')
  const { areCrosshairsShown, autoCenter } = useStore(mprControls)
  return (
    <SplitButton>
      <IconButton label={t('mpr.tools.crosshair')} icon={<Crosshair />} pressed={areCrosshairsShown || undefined} onClick={toggleMprCrosshairsVisible} />
      <Menu label={t('mpr.crosshair.menuTitle')} width={200} trigger={<MoreButton label={t('mpr.crosshair.menuTitle')} />}>
        <MenuItem onSelect={resetMprView}>{t('mpr.crosshair.centerAll')}</MenuItem>
        <MenuItem onSelect={() => syncMprCrosshairsFromCameras(mprArrangement.getState().active)}>{t('mpr.crosshair.sync')}</MenuItem>
        <MenuSwitch checked={autoCenter} onChange={(isOn) => mprControls.setState({ autoCenter: isOn })}>
          {t('mpr.crosshair.autoCenter')}
        </MenuSwitch>
      </Menu>
    </SplitButton>
  )
}

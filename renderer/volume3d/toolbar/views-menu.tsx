import { ScanFace } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Menu, MenuItem } from '../../ui/index.ts'
import { MenuButton } from '../../volume-window/index.ts'
import { showFrom } from '../scene/actions.ts'
import { ANATOMICAL_PRESETS } from '../scene/eye.ts'
import styles from './volume3d-toolbar.module.css'

/** Shows the volume from one of the patient's sides. */
export function AnatomicalViewsDropdown() {
  const { t } = useTranslation('viewer')
  const trigger = <MenuButton label={t('mpr3d.tools.rotateViews')} caption={t('mpr3d.tools.viewsMenu')} icon={<ScanFace />} />
  return (
    <Menu label={t('mpr3d.tools.rotateViews')} width={240} trigger={trigger}>
      {ANATOMICAL_PRESETS.map((side) => (
        <MenuItem key={side} icon={<b className={styles.letter}>{side}</b>} onSelect={() => showFrom(side)}>
          {t(`mpr3d.views.${side}`)}
        </MenuItem>
      ))}
    </Menu>
  )
}

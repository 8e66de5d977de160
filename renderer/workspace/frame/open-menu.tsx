import { FolderOpen, FolderX } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Menu, MenuItem, MenuSeparator } from '../../ui/index.ts'
import { goHome, pickCd, pickDicomFile, pickFolder, pickZip, useScanSession } from '../../session/index.ts'
import { RailButton } from './rail-button.tsx'
import { SOURCE_ICONS } from './source-icons.ts'

const WAYS = [
  { source: 'folder', label: 'openFolder', open: pickFolder },
  { source: 'cd', label: 'openCdDvd', open: pickCd },
  { source: 'file', label: 'openDicomFile', open: pickDicomFile },
  { source: 'zip', label: 'openZipFolder', open: pickZip },
] as const

/** Offers all ways to open a source, and to close the open one. */
export function OpenMenu() {
  const { t } = useTranslation(['common', 'viewer'])
  const scanStatus = useScanSession((session) => session.scanStatus)
  return (
    <Menu
      side="right"
      width={220}
      label={t('viewer:leftRail.openMenu')}
      disabled={scanStatus === 'scanning'}
      trigger={<RailButton icon={<FolderOpen />} label={t('viewer:leftRail.openMenuShort')} hint={t('viewer:leftRail.openMenu')} />}
    >
      {WAYS.map(({ source, label, open }) => {
        const Icon = SOURCE_ICONS[source]
        return (
          <MenuItem key={source} icon={<Icon />} onSelect={() => void open()}>
            {t(`topBar.${label}`)}
          </MenuItem>
        )
      })}
      <MenuSeparator />
      <MenuItem icon={<FolderX />} disabled={scanStatus === 'idle'} onSelect={goHome}>
        {t('topBar.closeFolder')}
      </MenuItem>
    </Menu>
  )
}

import { useTranslation } from 'react-i18next'
import { Toolbar, type VolumeViewProps } from '../../volume-window/index.ts'

export function Volume3dToolbar({ onExit }: VolumeViewProps) {
  const { t } = useTranslation('viewer')
  return (
    <Toolbar label={t('mpr3d.label')} hint={t('mpr3d.tools.rotateHint')} exitLabel={t('mpr3d.exit')} onExit={onExit}>
      <span />
    </Toolbar>
  )
}

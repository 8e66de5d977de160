/*
 * Shows the button that opens and closes the 3-D view, and the choice of projection while it is
 * open. It keeps no state: `isOpen` comes from the toolbar, and a press goes to `toggle3dPanel`.
 */
import { Rotate3d } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../ui/index.ts'
import { ToolGroup } from '../../volume-window/index.ts'
import { ProjectionChoice } from '../../volume3d/index.ts'
import { toggle3dPanel } from '../grid/layouts.ts'

/** Opens the 3-D view beside the planes. */
export function VolumeGroup({ isOpen }: { readonly isOpen: boolean }) {
  const { t } = useTranslation('viewer')
  return (
    <ToolGroup label={t('mpr3d.sections.projection')}>
      <IconButton label={t(isOpen ? 'mpr3d.tools.hide3d' : 'mpr3d.tools.show3d')} icon={<Rotate3d />} pressed={isOpen || undefined} onClick={toggle3dPanel} />
      {isOpen && <ProjectionChoice />}
    </ToolGroup>
  )
}

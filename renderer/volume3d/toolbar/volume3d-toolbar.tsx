import { Maximize2, Move, PanelRight, Rotate3d, RotateCw, ZoomIn, ZoomOut } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { IconButton, withEveryTooltip } from '../../ui/index.ts'
import { DeleteMenu, LabelsToggle, MeasureToolButton, Toolbar, ToolGroup, type VolumeViewProps } from '../../volume-window/index.ts'
import { clearArrows } from '../engine/arrows.ts'
import { AdjustPanel } from '../panels/adjust-panel.tsx'
import { useSeriesLesions } from '../panels/saved-lesions.ts'
import { planningPanel } from '../panels/planning-panel-state.ts'
import { choosePrimaryTool, fitVolume, zoomBy } from '../scene/actions.ts'
import { useSceneSettings } from '../scene/use-scene-settings.ts'
import { CutGroup } from './cut-group.tsx'
import { PictureButtons } from './picture-buttons.tsx'
import { ToolButton } from './tool-button.tsx'
import { hintFor } from './tool-hint.ts'
import { AnatomicalViewsDropdown } from './views-menu.tsx'
import styles from './volume3d-toolbar.module.css'

const MESSAGE_MS = 4000

export function Volume3dToolbar({ session, onExit }: VolumeViewProps) {
  const { t } = useTranslation('viewer')
  const scene = useSceneSettings()
  const [message, setMessage] = useState<{ readonly text: string }>()
  useEffect(() => {
    if (!message) return undefined
    const timer = setTimeout(() => setMessage(undefined), MESSAGE_MS)
    return () => clearTimeout(timer)
  }, [message])
  return (
    <>
      <Toolbar
        className={styles.toolbar} groupNames="always" label={t('mpr3d.label')}
        hint={scene ? t(hintFor(scene)) : undefined} message={message?.text} exitLabel={t('mpr3d.exit')} onExit={onExit}
      >
        <ToolGroup label={t('mpr3d.sections.navigation')}>
          <AnatomicalViewsDropdown />
          <ToolButton tool="rotate" label={t('mpr3d.tools.trackball')} caption={t('mpr3d.short.rotate')} icon={<Rotate3d />} />
          <ToolButton tool="roll" label={t('mpr3d.tools.roll')} caption={t('mpr3d.short.roll')} icon={<RotateCw />} />
          <ToolButton tool="pan" label={t('mpr3d.tools.pan')} caption={t('mpr3d.short.pan')} icon={<Move />} />
          <IconButton label={t('mpr3d.tools.zoomIn')} caption={t('mpr3d.short.zoomIn')} icon={<ZoomIn />} onClick={() => zoomBy(1)} />
          <IconButton label={t('mpr3d.tools.zoomOut')} caption={t('mpr3d.short.zoomOut')} icon={<ZoomOut />} onClick={() => zoomBy(-1)} />
          <IconButton label={t('mpr3d.tools.fitVolume')} caption={t('mpr3d.short.fit')} icon={<Maximize2 />} onClick={fitVolume} />
        </ToolGroup>
        {scene && <CutGroup scene={scene} />}
        {scene?.isMr && <VolumesButton session={session} />}
        <ToolGroup label={t('mpr3d.sections.annotate')}>
          <MeasureToolButton
            tool="arrow" label={t('mpr3d.tools.arrow')} caption={t('mpr3d.short.arrow')}
            isActive={scene?.tool === 'arrow'} onSelect={() => choosePrimaryTool('arrow')}
          />
          <DeleteMenu caption={t('mpr3d.short.clear')} warning={t('mpr3d.tools.clearArrows')} onClearAll={clearArrows} />
          <LabelsToggle caption={t('mpr3d.short.labels')} />
        </ToolGroup>
        <PictureButtons mayShowFace={scene?.isMr === true} disabled={!scene?.isShown} onMessage={(text) => setMessage({ text })} />
      </Toolbar>
      {scene && <AdjustPanel scene={scene} />}
    </>
  )
}

function VolumesButton({ session }: Pick<VolumeViewProps, 'session'>) {
  const { t } = useTranslation('viewer')
  const { isOpen } = useStore(planningPanel)
  const canOpen = useSeriesLesions(session).lesions.length > 0
  return (
    <ToolGroup>
      <IconButton
        label={t('mpr3d.planning.title')} hint={canOpen ? undefined : t('mpr3d.planning.noVolumesHint')} caption={t('mpr3d.short.planning')}
        icon={<PanelRight />} pressed={isOpen} disabled={!canOpen && !isOpen} onClick={() => planningPanel.setState({ isOpen: !isOpen })}
        {...withEveryTooltip}
      />
    </ToolGroup>
  )
}

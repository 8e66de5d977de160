import { Maximize2, Pencil, Redo2, Ruler, ScanLine, Spline, Trash2, Undo2, WandSparkles, ZoomIn, ZoomOut, type LucideIcon } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { IconButton, Segments } from '../../ui/index.ts'
import { Toolbar, ToolGroup, type VolumeViewProps } from '../../volume-window/index.ts'
import { resetCurvedMprReferenceViewports, zoomCurvedMprReferenceViewports } from '../engine/reference-cameras.ts'
import { CPR_ZOOM_STEP } from '../reformat/layout.ts'
import { assistCenterline, clearCenterline, curve, generateCpr, redoLine, undoLine } from '../state/centerline.ts'
import { DRAW_PLANES, setMode, viewSettings, zoomStrips, type CurvedMprMode } from '../state/view-settings.ts'
import { ExportButton } from './export-button.tsx'
import { HelpPopover } from './help-popover.tsx'
import { WindowGroup } from './window-group.tsx'

function zoom(factor: number): void {
  zoomStrips(factor)
  zoomCurvedMprReferenceViewports(factor)
}

function resetView(): void {
  viewSettings.setState({ zoom: 1 })
  resetCurvedMprReferenceViewports()
}

export function CurvedMprToolbar({ session, onExit }: VolumeViewProps) {
  const { t } = useTranslation('viewer')
  const { mode, drawPlane } = useStore(viewSettings)
  const { volume, line, bundle, undo, redo } = useStore(curve)
  const modeButton = (name: CurvedMprMode, label: string, Icon: LucideIcon, disabled?: boolean) => (
    <IconButton label={label} caption={label} icon={<Icon />} pressed={mode === name} disabled={disabled} onClick={() => setMode(name, mode !== name)} />
  )
  const isTooShort = line.length < 2
  return (
    <Toolbar label={t('curvedMpr.title')} exitLabel={t('curvedMpr.exit')} onExit={onExit}>
      <ToolGroup label={t('curvedMpr.title')}>
        <HelpPopover />
      </ToolGroup>
      <ToolGroup label={t('curvedMpr.drawCenterline')}>
        {modeButton('draw', t('curvedMpr.drawCenterline'), Pencil)}
        <Segments
          label={t('curvedMpr.drawCenterline')}
          options={DRAW_PLANES.map((plane) => ({ id: plane, name: t(`curvedMpr.drawOn.${plane}`) }))}
          value={mode === 'draw' ? drawPlane : undefined}
          onChange={(plane) => viewSettings.setState({ drawPlane: plane })}
          disabled={mode !== 'draw'}
        />
        <IconButton
          label={t('curvedMpr.assistCenterline')} caption={t('curvedMpr.assistCenterline')} icon={<WandSparkles />}
          disabled={!volume} onClick={assistCenterline}
        />
        <IconButton label={t('toolStrip.rows.undo')} icon={<Undo2 />} disabled={undo.length === 0} onClick={undoLine} />
        <IconButton label={t('toolStrip.rows.redo')} icon={<Redo2 />} disabled={redo.length === 0} onClick={redoLine} />
      </ToolGroup>
      <ToolGroup label={t('curvedMpr.generateCpr')}>
        <IconButton
          label={t('curvedMpr.generateCpr')} hint={isTooShort ? t('curvedMpr.cprTooFewPoints') : undefined}
          caption={t('curvedMpr.generateCpr')} icon={<Spline />} disabled={isTooShort} onClick={generateCpr}
        />
        {modeButton('scrub', t('curvedMpr.scrub'), ScanLine, !bundle)}
        {modeButton('measure', t('curvedMpr.measure'), Ruler, !bundle)}
        <ExportButton />
      </ToolGroup>
      <ToolGroup label={t('mpr.sections.navigation')}>
        <IconButton label={t('curvedMpr.zoomIn')} icon={<ZoomIn />} onClick={() => zoom(CPR_ZOOM_STEP)} />
        <IconButton label={t('curvedMpr.zoomOut')} icon={<ZoomOut />} onClick={() => zoom(1 / CPR_ZOOM_STEP)} />
        <IconButton label={t('curvedMpr.resetView')} icon={<Maximize2 />} onClick={resetView} />
        <IconButton label={t('curvedMpr.clearCenterline')} caption={t('curvedMpr.clearCenterline')} icon={<Trash2 />} onClick={clearCenterline} />
      </ToolGroup>
      <WindowGroup modality={session.modality} />
    </Toolbar>
  )
}

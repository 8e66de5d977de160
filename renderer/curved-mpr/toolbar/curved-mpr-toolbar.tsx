import { Maximize2, Pencil, Redo2, Ruler, ScanLine, Spline, Trash2, Undo2, WandSparkles, ZoomIn, ZoomOut, type LucideIcon } from 'lucide-react'
import { useLayoutEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { IconButton, Segments } from '../../ui/index.ts'
import { Toolbar, ToolGroup, type VolumeViewProps } from '../../volume-window/index.ts'
import { resetCurvedMprReferenceViewports, zoomCurvedMprReferenceViewports } from '../engine/reference-cameras.ts'
import { CPR_ZOOM_STEP } from '../reformat/layout.ts'
import { assistCenterline, clearCenterline, curve, generateCpr } from '../state/centerline.ts'
import { lengths, redoInCurvedMpr, undoInCurvedMpr } from '../state/lengths.ts'
import { beginViewSettings, DRAW_PLANES, setMode, viewSettings, zoomStrips, type CurvedMprMode } from '../state/view-settings.ts'
import styles from './curved-mpr-toolbar.module.css'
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

type CurvedMprToolbarProps = Pick<VolumeViewProps, 'session' | 'onExit'> & Partial<Pick<VolumeViewProps, 'volume'>>

/** The toolbar is there from the start, and what needs no volume can be used while it loads. */
export function CurvedMprToolbar({ session, volume, onExit }: CurvedMprToolbarProps) {
  const { t } = useTranslation('viewer')
  const { mode, drawPlane } = useStore(viewSettings)
  const drawn = useStore(curve)
  // Without a volume there is nothing to work on, though the line of an earlier one may still be kept.
  const { line, bundle, ...lineHistory } = volume ? drawn : curve.getInitialState()
  const lengthHistory = useStore(lengths)
  const { undo, redo } = mode === 'measure' && bundle ? lengthHistory : lineHistory
  useLayoutEffect(() => beginViewSettings(session), [session])
  const modeButton = (name: CurvedMprMode, label: string, Icon: LucideIcon, disabled?: boolean) => (
    <IconButton label={label} caption={label} icon={<Icon />} pressed={mode === name} disabled={disabled} onClick={() => setMode(name, mode !== name)} />
  )
  return (
    <Toolbar
      label={t('curvedMpr.title')} exitLabel={t('curvedMpr.exit')} onExit={onExit} hasEveryTooltip
      lastGroup={<WindowGroup modality={session.modality} />}
    >
      <ToolGroup label={t('curvedMpr.title')}>
        <span className={styles.anatomy}>{t('curvedMpr.anatomy.spine')}</span>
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
        <IconButton label={t('toolStrip.rows.undo')} icon={<Undo2 />} disabled={undo.length === 0} onClick={undoInCurvedMpr} />
        <IconButton label={t('toolStrip.rows.redo')} icon={<Redo2 />} disabled={redo.length === 0} onClick={redoInCurvedMpr} />
      </ToolGroup>
      <ToolGroup label={t('curvedMpr.generateCpr')}>
        <IconButton
          label={t('curvedMpr.generateCpr')} caption={t('curvedMpr.generateCpr')} icon={<Spline />}
          disabled={line.length < 2} onClick={generateCpr}
        />
        {modeButton('scrub', t('curvedMpr.scrub'), ScanLine, !bundle)}
        {modeButton('measure', t('curvedMpr.measure'), Ruler, !bundle)}
        <ExportButton hasImages={bundle !== null} />
      </ToolGroup>
      <ToolGroup label={t('mpr.sections.navigation')}>
        <IconButton label={t('curvedMpr.zoomIn')} icon={<ZoomIn />} onClick={() => zoom(CPR_ZOOM_STEP)} />
        <IconButton label={t('curvedMpr.zoomOut')} icon={<ZoomOut />} onClick={() => zoom(1 / CPR_ZOOM_STEP)} />
        <IconButton label={t('curvedMpr.resetView')} icon={<Maximize2 />} onClick={resetView} />
        <IconButton label={t('curvedMpr.clearCenterline')} caption={t('curvedMpr.clearCenterline')} icon={<Trash2 />} onClick={clearCenterline} />
      </ToolGroup>
    </Toolbar>
  )
}

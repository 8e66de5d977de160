import { Contrast, Move, RotateCcw, RotateCwSquare, ScanSearch, Search, SunMedium, ZoomIn, ZoomOut } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { isCt } from '#shared/images/modality.ts'
import type { SeriesVolume } from '../../imaging/index.ts'
import { IconButton } from '../../ui/index.ts'
import { Toolbar, ToolGroup, type VolumeViewProps } from '../../volume-window/index.ts'
import { resetMprView, zoomMprViewport } from '../engine/crosshairs.ts'
import { resetMprWindowLevel } from '../engine/mpr-view.ts'
import { is3dSeen, mprArrangement } from '../grid/layouts.ts'
import { CrosshairButtons } from './crosshair-buttons.tsx'
import { ExportMenu } from './export-menu.tsx'
import { LayoutMenu } from './layout-menu.tsx'
import { MeasureGroup } from './measure-group.tsx'
import { PrimaryToolButton } from './primary-tool-button.tsx'
import { SlabMenu } from './slab-menu.tsx'
import { VolumeGroup } from './volume-group.tsx'

/**
 * A coloured voxel has three values. The brightest or the average of each would make a colour that is nowhere in the
 * images, so these series have no slab.
 */
const isColoured = ({ grid, slices }: SeriesVolume) => slices[0]!.length > grid.rows * grid.columns

export function MprToolbar({ session, volume, onExit }: VolumeViewProps) {
  const { t } = useTranslation('viewer')
  const hasVolume = isCt(session.modality)
  const has3d = useStore(mprArrangement, (arrangement) => hasVolume && is3dSeen(arrangement))
  const zoom = (steps: 1 | -1) => () => zoomMprViewport(mprArrangement.getState().active, steps)
  return (
    <Toolbar groupNames="in wide windows" label={t('mpr.placeholder')} hint={t('mpr.tools.scrollHint')} exitLabel={t('mpr.exit')} onExit={onExit}>
      <ToolGroup label={t('mpr.sections.navigation')}>
        <CrosshairButtons />
        <PrimaryToolButton tool="pan" label={t('mpr.tools.pan')} icon={<Move />} />
        <PrimaryToolButton tool="zoom" label={t('mpr.tools.zoom')} icon={<Search />} />
        <IconButton label={t('mpr.tools.zoomIn')} icon={<ZoomIn />} onClick={zoom(1)} />
        <IconButton label={t('mpr.tools.zoomOut')} icon={<ZoomOut />} onClick={zoom(-1)} />
        <PrimaryToolButton tool="magnify" label={t('mpr.tools.magnify')} icon={<ScanSearch />} />
        <PrimaryToolButton tool="roll" label={t('mpr.tools.roll')} icon={<RotateCwSquare />} />
        <IconButton label={t('mpr.tools.reset')} icon={<RotateCcw />} onClick={resetMprView} />
      </ToolGroup>
      <ToolGroup label={t('mpr.sections.window')}>
        <PrimaryToolButton tool="windowLevel" label={t('mpr.tools.windowLevel')} icon={<Contrast />} />
        <IconButton label={t('mpr.tools.resetLevel')} icon={<SunMedium />} onClick={resetMprWindowLevel} />
        {!isColoured(volume) && <SlabMenu />}
      </ToolGroup>
      <MeasureGroup />
      <ToolGroup label={t('mpr.sections.layout')}>
        <LayoutMenu has3d={has3d} />
      </ToolGroup>
      {hasVolume && <VolumeGroup isOpen={has3d} />}
      <ToolGroup label={t('mpr.sections.export')}>
        <ExportMenu />
      </ToolGroup>
    </Toolbar>
  )
}

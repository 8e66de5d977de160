/*
 * Puts together the toolbar of the planes and decides which of its groups are folded into menus.
 * `useFolding` measures the toolbar element through the ref and answers a folding record, from
 * which each foldable group gets its own flag by `isFolded`. The groups take their state from the
 * stores themselves, so little besides folding and the state of the 3-D view is handed down.
 */
import { Compass, Contrast, Move, RotateCcw, RotateCwSquare, ScanSearch, Search, SunMedium, ZoomIn, ZoomOut } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { SeriesVolume } from '../../imaging/index.ts'
import { Toolbar, ToolGroup, type VolumeViewProps } from '../../volume-window/index.ts'
import { resetMprView, zoomMprViewport } from '../engine/crosshairs.ts'
import { resetMprWindowLevel } from '../engine/mpr-view.ts'
import { is3dSeen, mprArrangement, offers3d } from '../grid/layouts.ts'
import { CrosshairButtons } from './crosshair-buttons.tsx'
import { ExportMenu } from './export-menu.tsx'
import { isFolded } from './folding.ts'
import { LayoutMenu } from './layout-menu.tsx'
import { MeasureGroups } from './measure-groups.tsx'
import styles from './mpr-toolbar.module.css'
import { SlabMenu } from './slab-menu.tsx'
import { Tools } from './tools.tsx'
import { useFolding } from './use-folding.ts'
import { VolumeGroup } from './volume-group.tsx'

/**
 * A coloured voxel has three values. The brightest or the average of each would make a colour that is nowhere in the
 * images, so these series have no slab.
 */
const isColoured = ({ grid, slices }: SeriesVolume) => slices[0]!.length > grid.rows * grid.columns

/**
 * Answers a handler for one step in (1) or out (-1). The active plane is looked up inside the
 * handler, so a press zooms the plane that is active then, not the one that was active when the
 * toolbar was drawn.
 */
const zoom = (steps: 1 | -1) => () => zoomMprViewport(mprArrangement.getState().active, steps)

/**
 * At level 2, for example, the measuring tools and the exit are folded, while navigation and
 * window still have their buttons. The `oneLine` class stays until `wraps` is set, which happens
 * only after all four groups have folded. The slab menu depends on the volume: with 512 × 512
 * pixels, a slice of 786432 values has three for each pixel and counts as coloured, so the menu is
 * left out.
 */
export function MprToolbar({ session, volume, onExit }: VolumeViewProps) {
  const { t, i18n } = useTranslation('viewer')
  const hasVolume = offers3d(session)
  // The arrangement alone does not decide: for a session that offers no 3-D view this stays false
  // even if the arrangement has it open.
  const has3d = useStore(mprArrangement, (arrangement) => hasVolume && is3dSeen(arrangement))
  // The key holds what changes the width of the buttons while the toolbar is open: the language of
  // the texts, and the 3-D view, which adds the choice of projection. Anything else that comes to
  // change the buttons or texts must be added here, or the folding keeps to an outdated
  // measurement.
  const { toolbar, folding } = useFolding(`${i18n.language} ${has3d}`)
  return (
    <Toolbar
      ref={toolbar}
      className={`${styles.toolbar} ${folding.wraps ? '' : styles.oneLine}`}
      groupNames="in wide windows"
      label={t('mpr.placeholder')}
      hint={t('mpr.tools.scrollHint')}
      exitLabel={t('mpr.exit')}
      isExitFolded={isFolded(folding, 'export')}
      onExit={onExit}
    >
      <ToolGroup label={t('mpr.sections.navigation')}>
        <CrosshairButtons />
        <Tools
          tools={[
            { label: 'mpr.tools.pan', icon: Move, tool: 'pan' },
            { label: 'mpr.tools.zoom', icon: Search, tool: 'zoom' },
          ]}
        />
        <Tools
          menu={{ label: 'mpr.sections.navigation', icon: Compass, isFolded: isFolded(folding, 'navigation') }}
          tools={[
            { label: 'mpr.tools.zoomIn', icon: ZoomIn, act: zoom(1) },
            { label: 'mpr.tools.zoomOut', icon: ZoomOut, act: zoom(-1) },
            { label: 'mpr.tools.magnify', icon: ScanSearch, tool: 'magnify' },
            { label: 'mpr.tools.roll', icon: RotateCwSquare, tool: 'roll' },
            { label: 'mpr.tools.reset', icon: RotateCcw, act: resetMprView },
          ]}
        />
      </ToolGroup>
      <ToolGroup label={t('mpr.sections.window')}>
        <Tools
          menu={{ label: 'mpr.window.menuTitle', icon: Contrast, isFolded: isFolded(folding, 'window') }}
          tools={[
            { label: 'mpr.tools.windowLevel', icon: Contrast, tool: 'windowLevel' },
            { label: 'mpr.tools.resetLevel', icon: SunMedium, act: resetMprWindowLevel },
          ]}
        />
        {!isColoured(volume) && <SlabMenu />}
      </ToolGroup>
      <MeasureGroups isFolded={isFolded(folding, 'measure')} />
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

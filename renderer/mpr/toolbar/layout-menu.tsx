/*
 * Lets the user choose how the planes are arranged, by a quick button, a menu of all presets and a
 * button that maximizes. The arrangement is read from the `mprArrangement` store, and each icon is
 * drawn from the same `layoutOf` record that describes the real grid, so a new preset needs no
 * picture of its own.
 */
import { Maximize, Minimize } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { IconButton, Menu, MenuItem } from '../../ui/index.ts'
import { MoreButton, SplitButton } from '../../volume-window/index.ts'
import { chooseLayout, layoutOf, MPR_LAYOUT_PRESETS, mprArrangement, toggleMaximized, type MprLayoutPreset } from '../grid/layouts.ts'

/**
 * The drawing is 18 units wide and high, which leaves a margin of 3 on each side of the 24-unit
 * view box.
 */
const SIDE = 18
/**
 * Taken off the width and height of each cell to part it from the next. In two columns a column is
 * 18 / 2 = 9 units wide, so a cell of one column is drawn 7.5 wide.
 */
const GAP = 1.5

/** A small drawing of the layout. */
function MprLayoutPresetIcon({ preset }: { readonly preset: MprLayoutPreset }) {
  const { columns, rows, cells } = layoutOf(preset)
  const [width, height] = [SIDE / columns, SIDE / rows]
  return (
    <svg viewBox="-3 -3 24 24" fill="currentColor" opacity={0.8} aria-hidden>
      {Object.entries(cells).map(([plane, { column, row, columnSpan = 1, rowSpan = 1 }]) => (
        <rect key={plane} x={column * width} y={row * height} width={columnSpan * width - GAP} height={rowSpan * height - GAP} rx={1} />
      ))}
    </svg>
  )
}

export function LayoutMenu({ has3d }: { readonly has3d: boolean }) {
  const { t } = useTranslation('viewer')
  const { preset, maximized } = useStore(mprArrangement)
  // While the 3-D view is open no preset counts as shown: the menu checks none, and the quick
  // button offers `2x1`.
  const shown = has3d ? undefined : preset
  // The two layouts that most people use are one press apart.
  const other = shown === '2x1' ? '1x3' : '2x1'
  return (
    <>
      <SplitButton>
        <IconButton label={t(`mpr.tools.layout${other}`)} icon={<MprLayoutPresetIcon preset={other} />} onClick={() => chooseLayout(other)} />
        <Menu label={t('mpr.layout.menuTitle')} width={200} trigger={<MoreButton label={t('mpr.layout.menuTitle')} />}>
          {MPR_LAYOUT_PRESETS.map((each) => (
            <MenuItem key={each} icon={<MprLayoutPresetIcon preset={each} />} checked={each === shown} onSelect={() => chooseLayout(each)}>
              {t(`mpr.layout.preset.${each}`)}
            </MenuItem>
          ))}
        </Menu>
      </SplitButton>
      <IconButton
        label={t('mpr.layout.maximize')}
        icon={maximized ? <Minimize /> : <Maximize />}
        pressed={maximized !== null || undefined}
        onClick={toggleMaximized}
      />
    </>
  )
}

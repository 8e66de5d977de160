import { Maximize, Minimize } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { IconButton, Menu, MenuItem } from '../../ui/index.ts'
import { chooseLayout, layoutOf, MPR_LAYOUT_PRESETS, mprArrangement, toggleMaximized, type MprLayoutPreset } from '../grid/layouts.ts'

const SIDE = 18
const GAP = 1.5

/** A small drawing of the layout. */
function MprLayoutPresetIcon({ preset }: { readonly preset: MprLayoutPreset }) {
  const { columns, rows, cells } = layoutOf(preset)
  const [width, height] = [SIDE / columns, SIDE / rows]
  return (
    <svg viewBox={`-3 -3 24 24`} fill="currentColor" aria-hidden>
      {Object.entries(cells).map(([plane, { column, row, columnSpan = 1, rowSpan = 1 }]) => (
        <rect key={plane} x={column * width} y={row * height} width={columnSpan * width - GAP} height={rowSpan * height - GAP} rx={1} />
      ))}
    </svg>
  )
}

export function LayoutMenu({ has3d }: { readonly has3d: boolean }) {
  const { t } = useTranslation('viewer')
  const { preset, maximized } = useStore(mprArrangement)
  return (
    <>
      <Menu
        label={t('mpr.layout.menuTitle')}
        trigger={<IconButton label={t('mpr.layout.menuTitle')} icon={<MprLayoutPresetIcon preset={preset} />} />}
      >
        {MPR_LAYOUT_PRESETS.map((each) => (
          <MenuItem key={each} icon={<MprLayoutPresetIcon preset={each} />} checked={each === preset && !has3d} onSelect={() => chooseLayout(each)}>
            {t(`mpr.layout.preset.${each}`)}
          </MenuItem>
        ))}
      </Menu>
      <IconButton
        label={t('mpr.layout.maximize')}
        icon={maximized ? <Minimize /> : <Maximize />}
        pressed={maximized !== null}
        onClick={toggleMaximized}
      />
    </>
  )
}

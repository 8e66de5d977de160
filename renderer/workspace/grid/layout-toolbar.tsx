import { Columns2, Columns3, Grid2x2, Square, type LucideIcon } from 'lucide-react'
import { useState, type MouseEvent } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { offerMultiViewportTips } from '../../dialogs/index.ts'
import { SnapshotButton } from '../../export/index.ts'
import { IconButton } from '../../ui/index.ts'
import type { LayoutPreset } from '../../viewer/index.ts'
import { ADVANCED_WINDOWS } from './advanced-window-offers.ts'
import {
  activeSeriesUID, applyLayoutPreset, findSeries, launchAdvancedWindow, useGrid, useScanSession,
} from '../../session/index.ts'
import styles from './layout-toolbar.module.css'
import { LinkButtons } from './link-buttons.tsx'

const LAYOUTS: readonly (readonly [LayoutPreset, LucideIcon])[] = [
  ['1x1', Square],
  ['2x1', Columns2],
  ['2x2', Grid2x2],
  ['1x3', Columns3],
]

export function LayoutToolbar() {
  const { t } = useTranslation('viewer')
  const current = useGrid(({ layoutPreset }) => layoutPreset)
  const [shift, setShift] = useState(0)
  // Panels make room for some layouts, which moves the middle: the next press must not land on another button.
  const choose = (layout: LayoutPreset) => ({ currentTarget: button, detail }: MouseEvent) => {
    const left = () => button.getBoundingClientRect().left
    const before = left()
    offerMultiViewportTips(current, layout)
    flushSync(() => applyLayoutPreset(layout))
    if (detail > 0) setShift(shift + before - left())
  }
  return (
    <div
      role="toolbar"
      aria-label={t('layout.toolbarLabel')}
      className={styles.toolbar}
      style={{ translate: `${shift}px` }}
      onPointerLeave={() => setShift(0)}
    >
      {LAYOUTS.map(([layout, Icon]) => (
        <IconButton
          key={layout}
          label={t(`layout.preset.${layout}`)}
          icon={<Icon />}
          pressed={layout === current}
          onClick={choose(layout)}
        />
      ))}
      <LinkButtons />
      {ADVANCED_WINDOWS.length > 0 && <AdvancedWindowButtons />}
      <hr className={styles.divider} />
      <SnapshotButton />
    </div>
  )
}

function AdvancedWindowButtons() {
  const { t } = useTranslation(['common', 'viewer'])
  const activeUID = useGrid(activeSeriesUID)
  const series = useScanSession(({ index }) => findSeries(index, activeUID)?.series)
  if (!series) return null
  return (
    <>
      <hr className={styles.divider} />
      {ADVANCED_WINDOWS.map(({ kind, icon: Icon, label, hint, refusal }) => {
        const reason = refusal(series)
        return (
          <IconButton
            key={kind}
            label={label(t)}
            hint={(reason ?? hint)(t)}
            icon={<Icon />}
            disabled={reason !== undefined}
            onClick={() => void launchAdvancedWindow(kind, series)}
          />
        )
      })}
    </>
  )
}

import { useEffect, useRef, useState, type CSSProperties, type MouseEvent } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { reportUsage } from '../../analytics/index.ts'
import { offerMultiViewportTips } from '../../dialogs/index.ts'
import { SnapshotButton } from '../../export/index.ts'
import { IconButton } from '../../ui/index.ts'
import { LAYOUTS, type LayoutPreset } from '../../viewer/index.ts'
import { ADVANCED_WINDOWS } from './advanced-window-offers.ts'
import {
  activeSeriesUID, applyLayoutPreset, findSeries, launchAdvancedWindow, useGrid, useScanSession,
} from '../../session/index.ts'
import { fitPanelsTo } from '../panels/panel-state.ts'
import styles from './layout-toolbar.module.css'
import { LinkButtons } from './link-buttons.tsx'

const PRESETS = Object.keys(LAYOUTS) as LayoutPreset[]

/** The cells of the layout as equal blocks. */
function LayoutIcon({ layout }: { readonly layout: LayoutPreset }) {
  const { columns, rows } = LAYOUTS[layout]
  const [width, height] = [24 / columns, 24 / rows]
  return (
    <svg viewBox="0 0 24 24" fill="currentColor">
      {Array.from({ length: columns * rows }, (_, cell) => (
        <rect key={cell} x={(cell % columns) * width + 1} y={Math.floor(cell / columns) * height + 1} width={width - 2} height={height - 2} rx={1} />
      ))}
    </svg>
  )
}

const leftOf = (element: Element) => element.getBoundingClientRect().left

export function LayoutToolbar() {
  const { t } = useTranslation('viewer')
  const current = useGrid(({ layoutPreset }) => layoutPreset)
  const [shift, setShift] = useState(0)
  const toolbar = useRef<HTMLDivElement>(null)
  // A layout may fold panels and bring further buttons, which moves the middle. Until the pointer has left the toolbar, the next press
  // must not land on another button.
  const choose = (layout: LayoutPreset) => ({ currentTarget: button, detail }: MouseEvent) => {
    const before = leftOf(button)
    reportUsage({ type: 'layoutUsed', layout })
    offerMultiViewportTips(current, layout)
    flushSync(() => {
      applyLayoutPreset(layout, () => fitPanelsTo(layout, current))
      setShift(0)
    })
    const room = Math.min(...Array.from(toolbar.current!.children, leftOf)) - leftOf(toolbar.current!)
    if (detail > 0) setShift(Math.max(-room, Math.min(room, before - leftOf(button))))
  }
  // A finger leaves with each tap, right before its click, which would land on another button. It has gone on once it presses elsewhere.
  useEffect(() => {
    const end = new AbortController()
    const options = { capture: true, signal: end.signal }
    window.addEventListener('pointerdown', ({ target }) => !toolbar.current!.contains(target as Node) && setShift(0), options)
    return () => end.abort()
  }, [])
  return (
    <div
      ref={toolbar}
      role="toolbar"
      aria-label={t('layout.toolbarLabel')}
      className={styles.toolbar}
      style={{ '--shift': `${shift}px` } as CSSProperties}
      onPointerLeave={({ pointerType }) => pointerType !== 'touch' && setShift(0)}
    >
      {PRESETS.map((layout) => (
        <IconButton
          key={layout}
          label={t(`layout.preset.${layout}`)}
          icon={<LayoutIcon layout={layout} />}
          pressed={layout === current}
          onClick={choose(layout)}
        />
      ))}
      {ADVANCED_WINDOWS.length > 0 && <AdvancedWindowButtons />}
      <LinkButtons />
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
            onClick={() => launchAdvancedWindow(kind, series)}
          />
        )
      })}
    </>
  )
}

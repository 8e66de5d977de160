import { Columns2, Columns3, Grid2x2, Square, type LucideIcon } from 'lucide-react'
import { useEffect, useRef, useState, type MouseEvent } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { reportUsage } from '../../analytics/index.ts'
import { offerMultiViewportTips } from '../../dialogs/index.ts'
import { SnapshotButton } from '../../export/index.ts'
import { endAll, IconButton } from '../../ui/index.ts'
import type { LayoutPreset } from '../../viewer/index.ts'
import { ADVANCED_WINDOWS } from './advanced-window-offers.ts'
import {
  activeSeriesUID, applyLayoutPreset, findSeries, launchAdvancedWindow, useGrid, useScanSession,
} from '../../session/index.ts'
import { fitPanelsTo, panelState } from '../panels/panel-state.ts'
import styles from './layout-toolbar.module.css'
import { LinkButtons } from './link-buttons.tsx'

const ICONS: Readonly<Record<LayoutPreset, LucideIcon>> = { '1x1': Square, '2x1': Columns2, '2x2': Grid2x2, '1x3': Columns3 }
const LAYOUTS = Object.entries(ICONS) as [LayoutPreset, LucideIcon][]

const leftOf = (element: Element) => element.getBoundingClientRect().left

export function LayoutToolbar() {
  const { t } = useTranslation('viewer')
  const current = useGrid(({ layoutPreset }) => layoutPreset)
  const [shift, setShift] = useState(0)
  const toolbar = useRef<HTMLDivElement>(null)
  // A layout may fold panels and bring further buttons, which moves the middle. The next press must not land on another button.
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
  useEffect(() => {
    const centre = () => setShift(0)
    window.addEventListener('resize', centre)
    return endAll([panelState.subscribe(centre), () => window.removeEventListener('resize', centre)])
  }, [])
  return (
    <div ref={toolbar} role="toolbar" aria-label={t('layout.toolbarLabel')} className={styles.toolbar} style={{ translate: `${shift}px` }}>
      {LAYOUTS.map(([layout, Icon]) => (
        <IconButton
          key={layout}
          label={t(`layout.preset.${layout}`)}
          icon={<Icon />}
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

import { useEffect, useRef, useState, type DragEvent, type KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import { changeSlotSeries, setActiveSlot, useGrid, useScanSession } from '../../session/index.ts'
import { debugLog, leaveKeys, spendPress } from '../../ui/index.ts'
import { LAYOUTS, shownSlots } from '../../viewer/index.ts'
import { draggedSeries, isSeriesDrag } from '../study-list/series-drag.ts'
import { ViewportCell } from './viewport-cell.tsx'
import styles from './viewport-grid.module.css'

/** Heard before the cell's own elements, so that neither they nor the window take a series for a file. */
function take(event: DragEvent<HTMLElement>): boolean {
  if (!isSeriesDrag(event.dataTransfer)) return false
  event.preventDefault()
  event.stopPropagation()
  return true
}

/** Makes the cell with the focus the active one. There the space bar plays the clip, so the cell that was active must not hear it. */
function activate(slot: number, event: KeyboardEvent): void {
  if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return
  event.preventDefault()
  event.stopPropagation()
  setActiveSlot(slot)
}

/** The cells of the layout. The active one is the one that was pressed last, or chosen with Enter or the space bar. */
export function ViewportGrid() {
  const { t } = useTranslation('viewer')
  const layout = useGrid(({ layoutPreset }) => layoutPreset)
  const slots = useGrid(useShallow(shownSlots))
  const activeSlot = useGrid((grid) => grid.activeSlot)
  const [hoveredSlot, setHoveredSlot] = useState<number>()
  const grid = useRef<HTMLDivElement>(null)
  useEffect(() => leaveKeys((pressed) => {
    const cells = [...grid.current!.children] as HTMLElement[]
    return cells.find((cell) => cell.contains(pressed)) ?? cells.find((cell) => cell.matches('[aria-current]')) ?? null
  }), [])
  const hasImage = useScanSession(({ firstImageShown }) => firstImageShown)
  useEffect(() => {
    // Whoever has opened it with the bar at the left has the focus there still, and its buttons would take the keys for the image.
    const isInBar = document.activeElement?.closest('nav')
    if (hasImage && isInBar) grid.current?.querySelector<HTMLElement>('[aria-current]')?.focus({ preventScroll: true })
  }, [hasImage])

  return (
    <div ref={grid} className={styles.grid} style={{ gridTemplateColumns: `repeat(${LAYOUTS[layout].columns}, minmax(0, 1fr))` }}>
      {slots.map((slot, place) => (
        <section
          key={slot}
          aria-label={t('layout.cell', { number: place + 1 })}
          aria-current={slot === activeSlot || undefined}
          tabIndex={0}
          className={styles.cell}
          data-drop-target={slot === hoveredSlot || undefined}
          // At the press, so that the very drag that begins with it already belongs to the active cell.
          onPointerDownCapture={() => {
            if (slot !== activeSlot) spendPress()
            setActiveSlot(slot)
          }}
          onKeyDown={slot === activeSlot ? undefined : (event) => activate(slot, event)}
          onDragOverCapture={(event) => {
            if (!take(event)) return
            event.dataTransfer.dropEffect = 'copy'
            setHoveredSlot(slot)
          }}
          onDragLeaveCapture={(event) => {
            if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setHoveredSlot(undefined)
          }}
          onDropCapture={(event) => {
            if (!take(event)) return
            setHoveredSlot(undefined)
            const seriesUID = draggedSeries(event.dataTransfer)
            debugLog('drag-drop', 'series drop', { slot, seriesUID })
            changeSlotSeries(slot, seriesUID)
          }}
        >
          <ViewportCell slot={slot} isActive={slot === activeSlot} />
        </section>
      ))}
    </div>
  )
}

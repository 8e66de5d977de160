import { useVirtualizer } from '@tanstack/react-virtual'
import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState, type KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import type { DicomIndex } from '#shared/study-index.ts'
import { PatientItem, SeriesItem, StudyItem } from './study-list-items.tsx'
import styles from './study-list.module.css'
import { studyListRows, type StudyListRow } from './study-rows.ts'
import { activeSeriesUID, useViewportSlots } from '../../session/index.ts'

/** In pixels; the style sheet fills them. */
const ROW_HEIGHTS: Readonly<Record<StudyListRow['kind'], number>> = { patient: 58, study: 44, series: 62 }
const FIRST_ROW_HEIGHT = 44
const ROWS_BEYOND_VIEW = 4

function nextRow(key: string, current: number, last: number): number | undefined {
  if (key === 'ArrowDown') return Math.min(last, current + 1)
  if (key === 'ArrowUp') return Math.max(0, current - 1)
  if (key === 'Home') return 0
  return key === 'End' ? last : undefined
}

/** Holds only the rows in view, and is one stop for the Tab key: the arrow keys move within. */
export function StudyList({ index }: { readonly index: DicomIndex }) {
  const { t } = useTranslation()
  const list = useRef<HTMLDivElement>(null)
  /** To ask the list itself would make the browser lay out the page in the middle of rendering. */
  const isScrolled = useRef(false)
  const rows = useMemo(() => studyListRows(index), [index])
  const selectedUID = useViewportSlots(activeSeriesUID)
  const selected = useMemo(() => rows.findIndex((row) => row.kind === 'series' && row.series.seriesInstanceUID === selectedUID), [rows, selectedUID])
  const [focusedKey, setFocusedKey] = useState<string>()
  const focused = useMemo(() => (focusedKey === undefined ? -1 : rows.findIndex(({ key }) => key === focusedKey)), [rows, focusedKey])
  const tabStop = focused >= 0 ? focused : Math.max(0, selected)

  // Only this component reads what the virtualizer answers, at each rendering.
  // oxlint-disable-next-line react/incompatible-library
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => list.current,
    getItemKey: useCallback((at: number) => rows[at]!.key, [rows]),
    estimateSize: (at) => (at === 0 ? FIRST_ROW_HEIGHT : ROW_HEIGHTS[rows[at]!.kind]),
    overscan: ROWS_BEYOND_VIEW,
    // Patients that turn up above what the user reads do not push it away.
    anchorTo: isScrolled.current ? 'end' : 'start',
    rangeExtractor({ startIndex, endIndex, overscan, count }) {
      const first = Math.max(0, startIndex - overscan)
      const last = Math.min(count - 1, endIndex + overscan)
      const inView = Array.from({ length: last - first + 1 }, (_, at) => first + at)
      // Tab must find its stop wherever the list is scrolled to.
      if (tabStop < first) return [tabStop, ...inView]
      return tabStop > last ? [...inView, tabStop] : inView
    },
  })

  const showSelected = useEffectEvent(() => {
    if (selected >= 0) virtualizer.scrollToIndex(selected)
  })
  useEffect(() => showSelected(), [selectedUID])

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return
    const next = nextRow(event.key, tabStop, rows.length - 1)
    if (next === undefined) return
    event.preventDefault()
    flushSync(() => setFocusedKey(rows[next]!.key))
    list.current?.querySelector<HTMLElement>('[tabindex="0"]')?.focus()
  }

  return (
    <div ref={list} className={styles.list} onScroll={({ currentTarget }) => (isScrolled.current = currentTarget.scrollTop > 0)}>
      <div role="tree" aria-label={t('studyBrowser.title')} style={{ height: virtualizer.getTotalSize() }} onKeyDown={onKeyDown}>
        {virtualizer.getVirtualItems().map(({ index: at, key, start, size }) => {
          const row = rows[at]!
          const tabIndex = at === tabStop ? 0 : -1
          return (
            <div key={key} role="none" className={styles.place} style={{ height: size, translate: `0 ${start}px` }} onFocus={() => setFocusedKey(row.key)}>
              {row.kind === 'patient' && <PatientItem patient={row.patient} tabIndex={tabIndex} />}
              {row.kind === 'study' && <StudyItem study={row.study} tabIndex={tabIndex} />}
              {row.kind === 'series' && <SeriesItem row={row} isSelected={at === selected} tabIndex={tabIndex} />}
            </div>
          )
        })}
      </div>
    </div>
  )
}

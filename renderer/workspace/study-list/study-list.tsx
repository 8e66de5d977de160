import { useLayoutEffect, useMemo, useRef, useState, type CSSProperties, type KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { DicomIndex } from '#shared/studies/study-index.ts'
import { activeSeriesUID, useKeyImages, useViewportSlots } from '../../session/index.ts'
import { KeyImageItem, KeyImagesToggle } from './key-image-items.tsx'
import { findRow, layOut, placeOfSeries, rowsOf, type Place, type StudyBlock } from './list-layout.ts'
import { createListScroller } from './list-scroller.ts'
import { thumbnailTarget } from './series-thumbnails.ts'
import { PatientItem, SeriesItem, StudyItem, type RowProps } from './study-list-items.tsx'
import styles from './study-list.module.css'

/** Rows so close to the view are there before the user has scrolled to them. */
const NEAR_PX = 250

function nextRow(key: string, current: number, last: number): number | undefined {
  if (key === 'ArrowDown') return Math.min(last, current + 1)
  if (key === 'ArrowUp') return Math.max(0, current - 1)
  if (key === 'Home') return 0
  return key === 'End' ? last : undefined
}

const styleOf = ({ start, height }: Place, within?: Place): CSSProperties => ({ top: start - (within?.start ?? 0), height })

/**
 * Holds only the rows in view, under the headings of their patient and study, and is one stop for the Tab key: the arrow
 * keys move within.
 */
export function StudyList({ index }: { readonly index: DicomIndex }) {
  const { t } = useTranslation()
  const list = useRef<HTMLDivElement>(null)
  const keyImagesOf = useKeyImages()
  const [openKeyImages, setOpenKeyImages] = useState<ReadonlySet<string>>(new Set())
  const layout = useMemo(
    () => layOut(index, (study) => ({ images: keyImagesOf(study).images, isOpen: openKeyImages.has(study.studyInstanceUID) })),
    [index, keyImagesOf, openKeyImages],
  )
  const selectedUID = useViewportSlots(activeSeriesUID)
  const [scroller] = useState(createListScroller)
  const view = useStore(scroller.view)
  useLayoutEffect(() => scroller.mount(list.current!), [scroller])
  useLayoutEffect(() => scroller.take(layout, selectedUID), [scroller, layout, selectedUID])
  const [focusedKey, setFocusedKey] = useState<string>()
  const tabStop = useMemo(() => {
    const rowOf = (wanted: string | null | undefined) => (wanted ? findRow(layout, ({ key }) => key === wanted) : undefined)
    return rowOf(focusedKey) ?? rowOf(selectedUID) ?? findRow(layout, () => true)
  }, [layout, focusedKey, selectedUID])

  /** Tab must find its stop wherever the list is scrolled to. */
  const isMounted = ({ start, height }: Place) => {
    const isNear = start < view.top + view.height + NEAR_PX && start + height > view.top - NEAR_PX
    return isNear || (tabStop !== undefined && start <= tabStop.start && start + height > tabStop.start)
  }
  const propsOf = (key: string, index: number, count: number): RowProps => ({
    rowKey: key, number: index + 1, count, tabIndex: key === tabStop?.key ? 0 : -1,
  })

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return
    const keys = Array.from(rowsOf(layout), ({ key }) => key)
    const next = nextRow(event.key, keys.indexOf(tabStop?.key ?? ''), keys.length - 1)
    if (next === undefined) return
    event.preventDefault()
    flushSync(() => setFocusedKey(keys[next]))
    const row = list.current?.querySelector<HTMLElement>('[tabindex="0"]')
    row?.focus({ preventScroll: true })
    row?.scrollIntoView({ block: 'nearest' })
  }

  const seriesIn = (block: StudyBlock) => {
    const { series } = block.study
    return series.map((one, at) => {
      const place = placeOfSeries(block, at)
      const key = one.seriesInstanceUID
      return isMounted(place) && (
        <div key={key} role="none" className={styles.place} style={styleOf(place, block)}>
          <SeriesItem
            series={one}
            studyInstanceUID={block.study.studyInstanceUID}
            thumbnail={thumbnailTarget(one, block.study)}
            keyImages={keyImagesOf(block.study).slicesBySeries.get(key)?.size ?? 0}
            isSelected={key === selectedUID}
            {...propsOf(key, at, series.length + Math.min(1, block.keyImages.length))}
          />
        </div>
      )
    })
  }

  const keyImagesIn = ({ study, keyImages, ...block }: StudyBlock) => {
    const { images } = keyImagesOf(study)
    const uid = study.studyInstanceUID
    const isOpen = openKeyImages.has(uid)
    const toggle = () => setOpenKeyImages(new Set(isOpen ? [...openKeyImages].filter((each) => each !== uid) : [...openKeyImages, uid]))
    return keyImages.map((row, at) => isMounted(row) && (
      <div key={row.key} role="none" className={styles.place} style={styleOf(row, block)}>
        {row.image ? (
          <KeyImageItem image={row.image} {...propsOf(row.key, at - 1, images.length)} />
        ) : (
          <KeyImagesToggle total={images.length} isOpen={isOpen} onToggle={toggle} {...propsOf(row.key, study.series.length, study.series.length + 1)} />
        )}
      </div>
    ))
  }

  return (
    <div ref={list} className={styles.list}>
      <div
        role="tree"
        aria-label={t('studyBrowser.title')}
        style={{ height: layout.height }}
        onKeyDown={onKeyDown}
        onFocus={({ target }) => setFocusedKey(target.dataset.row)}
      >
        {layout.patients.map((patient, patientAt) => isMounted(patient) && (
          <div key={patient.key} role="none" className={styles.place} style={styleOf(patient)}>
            <PatientItem patient={patient.patient} {...propsOf(patient.key, patientAt, layout.patients.length)} />
            {patient.studies.map((block, studyAt) => isMounted(block) && (
              <div key={block.key} role="none" className={styles.place} style={styleOf(block, patient)}>
                <StudyItem study={block.study} {...propsOf(block.key, studyAt, patient.studies.length)} />
                {seriesIn(block)}
                {keyImagesIn(block)}
              </div>
            ))}
          </div>
        ))}
      </div>
    </div>
  )
}

/*
 * Draws the tree of patients, studies and series as absolutely placed blocks, and renders just
 * those near the view. The index that `useHeldOrder` shows and the set of studies with open key
 * images go into `layOut`, which gives each block a start and a height. The scroller receives that
 * layout and answers with the visible range; `isMounted` compares the two, first for a patient,
 * then for the studies within it. The same `rows` object is passed down to `StudyRows`, so that
 * series and key images follow the same rule.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { DicomIndex } from '#shared/studies/study-index.ts'
import { activeSeriesUID, useGrid, useKeyImages } from '../../session/index.ts'
import { useHeldOrder } from '../panels/use-held-order.ts'
import { heldIndex } from './held-index.ts'
import { hasNamesake, layOut, type StudyBlock } from './list-layout.ts'
import { createListScroller } from './list-scroller.ts'
import { PatientItem } from './study-list-items.tsx'
import styles from './study-list.module.css'
import { Placed, StudyRows, type ListRows } from './study-rows.tsx'
import { useListKeys } from './use-list-keys.ts'

/** Rows this close to the view are rendered before the user has scrolled to them. */
const NEAR_PX = 250

/** All patients with their studies and series. Only the rows in view are rendered, under the headings that they belong to. */
export function StudyList({ index: found }: { readonly index: DicomIndex }) {
  const { t } = useTranslation()
  const list = useRef<HTMLDivElement>(null)
  const selectedUID = useGrid(activeSeriesUID)
  const { shown: index, onPointer } = useHeldOrder(found, heldIndex)

  const keyImagesOf = useKeyImages()
  const [openKeyImages, setOpenKeyImages] = useState<ReadonlySet<string>>(new Set())

  const layout = useMemo(
    () => layOut(index, (study) => ({ ...keyImagesOf(study), isOpen: openKeyImages.has(study.key) })),
    [index, keyImagesOf, openKeyImages],
  )
  // The initializer form keeps one scroller for the life of the component, so the effect that
  // mounts it does not run again when the layout changes.
  const [scroller] = useState(createListScroller)
  const view = useStore(scroller.view)
  // Effects run in the order in which they are declared, so the scroller has its element before it
  // takes the first layout.
  useLayoutEffect(() => scroller.mount(list.current!), [scroller])
  useLayoutEffect(() => scroller.take(layout, selectedUID), [scroller, layout, selectedUID])
  const { tabStop, onKeyDown, onFocus } = useListKeys(list, layout, selectedUID)
  const toggleKeyImages = ({ key, study }: StudyBlock) => {
    // A new set is made, since the layout is computed again only when the identity of the set
    // changes. `flushSync` renders and runs the layout effects at once, so the scroller already
    // has the layout with the opened or closed rows when it is asked to show them.
    flushSync(() => setOpenKeyImages((open) => new Set(open.has(study.key) ? [...open].filter((each) => each !== study.key) : [...open, study.key])))
    scroller.showKeyImages(key)
  }

  const rows: ListRows = {
    isMounted({ start, height }) {
      // With the view at 1000 and 600 high, a place is rendered if it starts before 1850 and ends
      // after 750.
      const isNear = start < view.top + view.height + NEAR_PX && start + height > view.top - NEAR_PX
      // The row at which the Tab key stops must exist wherever the list is scrolled to.
      return isNear || (tabStop !== undefined && start <= tabStop.start && start + height > tabStop.start)
    },
    // Exactly the tab stop gets `tabIndex` 0, and `useListKeys` finds the row to focus by that
    // attribute.
    propsOf: (key, index, count) => ({ rowKey: key, number: index + 1, count, tabIndex: key === tabStop?.key ? 0 : -1 }),
  }

  return (
    <div ref={list} className={styles.list} {...onPointer}>
      <div role="tree" aria-label={t('studyBrowser.title')} style={{ height: layout.height }} onKeyDown={onKeyDown} onFocus={onFocus}>
        {layout.patients.map((patient, patientIndex) => rows.isMounted(patient) && (
          <Placed key={patient.key} at={patient}>
            <PatientItem patient={patient.patient} hasNamesake={hasNamesake(layout, patientIndex)} {...rows.propsOf(patient.key, patientIndex, layout.patients.length)} />
            {patient.studies.map((block, studyIndex) => rows.isMounted(block) && (
              <Placed key={block.key} at={block} within={patient}>
                <StudyRows
                  patient={patient.patient}
                  block={block}
                  rows={rows}
                  heading={rows.propsOf(block.key, studyIndex, patient.studies.length)}
                  keyImages={keyImagesOf(block.study)}
                  areKeyImagesOpen={openKeyImages.has(block.study.key)}
                  selectedUID={selectedUID}
                  onToggleKeyImages={() => toggleKeyImages(block)}
                />
              </Placed>
            ))}
          </Placed>
        ))}
      </div>
    </div>
  )
}

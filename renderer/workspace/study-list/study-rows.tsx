import type { ReactNode } from 'react'
import type { IndexPatient, IndexSeries } from '#shared/studies/study-index.ts'
import type { KeyImages } from '../../session/index.ts'
import { studyDateAmong } from '../../viewer/index.ts'
import { KeyImageItem, KeyImagesToggle } from './key-image-items.tsx'
import { placeOfSeries, type Place, type StudyBlock } from './list-layout.ts'
import { thumbnailTarget } from './series-thumbnails.ts'
import { SeriesItem, StudyItem, type RowProps } from './study-list-items.tsx'
import styles from './study-list.module.css'

/** What the list decides for each of its rows. */
export type ListRows = {
  /** Whether the row, or the block of rows, is near enough to the view to be rendered. */
  isMounted(place: Place): boolean
  /** The properties of the row with this key, which has the given index among `count` neighbours. */
  propsOf(key: string, index: number, count: number): RowProps
}

type PlacedProps = { readonly at: Place; readonly within?: Place; readonly children: ReactNode }

/** Puts rows where the layout has them. */
export function Placed({ at: { start, height }, within, children }: PlacedProps) {
  return (
    <div role="none" className={styles.place} style={{ top: start - (within?.start ?? 0), height }}>
      {children}
    </div>
  )
}

type StudyRowsProps = {
  readonly patient: IndexPatient
  readonly block: StudyBlock
  readonly rows: ListRows
  /** The properties of the study's own row. */
  readonly heading: RowProps
  readonly keyImages: KeyImages
  readonly areKeyImagesOpen: boolean
  readonly selectedUID: string | null
  readonly onToggleKeyImages: () => void
}

/** A study with its series, followed by its key images. */
export function StudyRows({ patient, block, rows, heading, keyImages, areKeyImagesOpen, selectedUID, onToggleKeyImages }: StudyRowsProps) {
  const { study } = block
  const { series } = study
  // The heading of the key images counts as a neighbour of the series.
  const count = series.length + Math.min(1, block.keyImages.length)
  const date = studyDateAmong(patient, study)
  const ownDateOf = (one: IndexSeries) => {
    const own = studyDateAmong(patient, study, one)
    return own === date ? undefined : own
  }
  return (
    <>
      <StudyItem study={study} date={date} {...heading} />
      {series.map((one, index) => {
        const place = placeOfSeries(block, index)
        const key = one.seriesInstanceUID
        return rows.isMounted(place) && (
          <Placed key={key} at={place} within={block}>
            <SeriesItem
              series={one}
              date={ownDateOf(one)}
              studyKey={study.key}
              thumbnail={thumbnailTarget(one, study)}
              keyImages={keyImages.imageIdsBySeries.get(key)?.size ?? 0}
              isSelected={key === selectedUID}
              {...rows.propsOf(key, index, count)}
            />
          </Placed>
        )
      })}
      {block.keyImages.map((row, index) => rows.isMounted(row) && (
        <Placed key={row.key} at={row} within={block}>
          {row.image ? (
            <KeyImageItem image={row.image} {...rows.propsOf(row.key, index - 1, keyImages.images.length)} />
          ) : (
            <KeyImagesToggle
              total={keyImages.images.length}
              isOpen={areKeyImagesOpen}
              onToggle={onToggleKeyImages}
              {...rows.propsOf(row.key, series.length, count)}
            />
          )}
        </Placed>
      ))}
    </>
  )
}

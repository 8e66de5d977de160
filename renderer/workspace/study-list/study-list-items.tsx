import { Check, ChevronRight, CircleCheck, Image, Layers, Ruler, Star, TriangleAlert } from 'lucide-react'
import { memo, type DragEvent, type MouseEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { formatDicomDate } from '#shared/dicom/date-text.ts'
import { formatPersonName } from '#shared/dicom/person-name.ts'
import { getSeriesFrameCount, progressUidFor } from '#shared/studies/series-queries.ts'
import type { IndexPatient, IndexSeries, IndexStudy } from '#shared/studies/study-index.ts'
import { OBJECT_PANES } from '../../objects/index.ts'
import { formatNumber, isolated, ProgressBar, Spinner, tooltip } from '../../ui/index.ts'
import { displaySeriesLabel } from '../../viewer/index.ts'
import {
  isBusy, isFullyLoaded, selectSeries, useScanSession, useSeriesLoadProgress, useUnreadableFiles, whyNotShown,
} from '../../session/index.ts'
import { isVolumeMeasureModality, useSavedVolumeCount } from '../../volume-measure/index.ts'
import { startSeriesDrag } from './series-drag.ts'
import { SeriesThumbnail } from './series-thumbnail.tsx'
import { thumbnailKeyOf, thumbnails, type ThumbnailTarget } from './series-thumbnails.ts'
import styles from './study-list.module.css'

/**
 * The properties that every row has. `number` and `count` tell screen readers the position among its neighbours, which
 * they cannot count, since only rows in view exist.
 */
export type RowProps = { readonly rowKey: string; readonly number: number; readonly count: number; readonly tabIndex: number }

export const rowAttributes = (level: number, { rowKey, number, count, tabIndex }: RowProps) => ({
  role: 'treeitem', 'aria-level': level, 'aria-posinset': number, 'aria-setsize': count, 'data-row': rowKey, tabIndex,
})

/** Gives the keyboard back to the image after a click. A row that was chosen with a key keeps the focus. */
export function leaveKeysToImage({ detail, currentTarget }: MouseEvent<HTMLElement>): void {
  if (detail > 0) currentTarget.blur()
}

type PatientItemProps = RowProps & { readonly patient: IndexPatient; readonly hasNamesake: boolean }

export const PatientItem = memo(function PatientItem({ patient, hasNamesake, ...row }: PatientItemProps) {
  const { t } = useTranslation()
  const { patientName, patientId, patientBirthDate, studies } = patient
  // Who looks for one of two namesakes knows the birth date, but seldom the hospital's own ID.
  const birthDate = formatDicomDate(patientBirthDate ?? (hasNamesake ? studies.find((study) => study.patientBirthDate)?.patientBirthDate : undefined))
  const name = formatPersonName(patientName) ?? t('studyBrowser.unknownPatient')
  const facts = t('studyBrowser.patientId', { id: patientId || '—' }) + (birthDate ? ` · ${t('studyBrowser.born', { date: birthDate })}` : '')
  return (
    <div {...rowAttributes(1, row)} className={styles.patient}>
      <strong {...tooltip(name)}>{name}</strong>
      <small {...tooltip(facts)}>{facts}</small>
    </div>
  )
})

type StudyItemProps = RowProps & {
  readonly study: IndexStudy
  /** With the time, where that tells the study from another one of the day. */
  readonly date: string | undefined
}

export const StudyItem = memo(function StudyItem({ study, date = '—', ...row }: StudyItemProps) {
  const { t } = useTranslation()
  const text = t('studyBrowser.studyRow', {
    description: study.studyDescription || t('studyBrowser.studyDefault'),
    modality: study.modality ?? '—',
    date,
  })
  return (
    <div {...rowAttributes(2, row)} className={styles.study}>
      <ChevronRight aria-hidden />
      <span {...tooltip(text)}>{text}</span>
      <small>{t('studyBrowser.seriesCount', { count: study.series.length })}</small>
    </div>
  )
})

type SeriesItemProps = RowProps & {
  readonly series: IndexSeries
  /** Only where the images are of another day than the study's first. */
  readonly date: string | undefined
  readonly studyKey: string
  readonly thumbnail: ThumbnailTarget | undefined
  readonly isSelected: boolean
  /** How many images of the series are key images. */
  readonly keyImages: number
}

/** A series in the list. Choosing it shows it in the active cell, and it can be dragged onto any other. */
export const SeriesItem = memo(function SeriesItem({ series, date, studyKey, thumbnail, isSelected, keyImages, ...row }: SeriesItemProps) {
  const { t } = useTranslation(['common', 'viewer'])
  const { seriesInstanceUID, kind, modality, phaseOf } = series
  // A series with a reason cannot be chosen: it would replace an image and show nothing.
  const reason = whyNotShown(series)
  const picked = t('keyImages.starTitle', { total: keyImages })
  const choose = (event: MouseEvent<HTMLElement>) => {
    if (reason) return
    selectSeries(seriesInstanceUID)
    leaveKeysToImage(event)
  }
  return (
    <button
      type="button"
      {...rowAttributes(3, row)}
      aria-selected={isSelected}
      aria-disabled={reason && true}
      draggable={!reason}
      {...(reason && tooltip(reason(t)))}
      className={styles.series}
      data-phase={phaseOf ? '' : undefined}
      onClick={choose}
      onDragStart={(event: DragEvent) => startSeriesDrag(event.dataTransfer, seriesInstanceUID)}
      // As after a click, the keys lead the image again.
      onDragEnd={({ currentTarget }: DragEvent<HTMLElement>) => currentTarget.blur()}
    >
      <SeriesThumbnail target={thumbnail} icon={kind ? OBJECT_PANES[kind].icon : Layers} />
      <SeriesTitle series={series} />
      {!kind && <FrameCount series={series} />}
      <small className={styles.facts}>
        {[kind === 'document' ? 'DOC' : (modality ?? '—'), date].filter(Boolean).join(' · ')}
        {isVolumeMeasureModality(series) && <SavedVolumes studyKey={studyKey} seriesInstanceUID={seriesInstanceUID} />}
        {keyImages > 0 && <Star role="img" aria-label={picked} className={styles.star} {...tooltip(picked)} />}
      </small>
      {!kind && !reason && <LoadProgress series={series} />}
    </button>
  )
})

function SeriesTitle({ series }: { readonly series: IndexSeries }) {
  const { t } = useTranslation()
  const { seriesNumber, seriesDescription, kind, phaseIndex, phaseCount } = series
  const full = seriesDescription?.trim() || t(kind ? OBJECT_PANES[kind].name : 'studyBrowser.seriesDefault')
  const short = kind ? full : displaySeriesLabel(series, full)
  const number = seriesNumber === undefined ? '' : `#${seriesNumber} `
  const phase = phaseIndex && phaseCount ? ` - ${t('studyBrowser.phaseRow', { n: phaseIndex, total: phaseCount })}` : ''
  return (
    <span className={styles.title}>
      <span {...tooltip(number + isolated(full) + phase)}>{number + isolated(short)}</span>
      {phase && <span className={styles.phase}>{phase}</span>}
    </span>
  )
}

type SavedVolumesProps = { readonly studyKey: string; readonly seriesInstanceUID: string }

/** Marks a series with saved volume measurements. A single one needs no number. */
function SavedVolumes({ studyKey, seriesInstanceUID }: SavedVolumesProps) {
  const { t } = useTranslation()
  const count = useSavedVolumeCount(studyKey, seriesInstanceUID)
  const label = t('studyBrowser.savedVolumeBadge', { count })
  return count > 0 && (
    <span role="img" aria-label={label} className={styles.savedVolumes} {...tooltip(label)}>
      <Ruler aria-hidden />
      {count > 1 && count}
    </span>
  )
}

/** The number of images. While headers are being read, it says of which series they have been: they may change the number. */
function FrameCount({ series }: { readonly series: IndexSeries }) {
  const { t } = useTranslation()
  const state = useScanSession(({ scanEnriching, seriesEnrichProgress, enrichedSeriesUIDs }) => {
    if (!scanEnriching) return 'done'
    return seriesEnrichProgress === null || enrichedSeriesUIDs.has(progressUidFor(series)) ? 'read' : 'reading'
  })
  const count = getSeriesFrameCount(series)
  return (
    <small className={styles.frames} {...tooltip(t('studyBrowser.framesCount', { count }))}>
      {FRAME_MARKS[state]}
      {formatNumber(count, { isCount: true })}
    </small>
  )
}

const FRAME_MARKS = { reading: <Spinner />, read: <Check aria-hidden className={styles.read} />, done: <Image aria-hidden /> }

function LoadProgress({ series }: { readonly series: IndexSeries }) {
  const { t } = useTranslation()
  const progress = useSeriesLoadProgress(series)
  const unreadable = useUnreadableFiles(series)
  const isReading = useScanSession(isBusy)
  const isCut = useScanSession(({ scan }) => scan?.cutSeriesUIDs?.includes(progressUidFor(series)))
  const isWithoutPicture = useStore(thumbnails, (made) => made.get(thumbnailKeyOf(series))?.picture === null)
  if (!progress || progress.total === 0) return null
  if (isFullyLoaded(progress) && !isReading) {
    // All files were read, but the image that was tried for the picture cannot be shown. The cell will tell how many cannot.
    if ((isWithoutPicture || isCut) && unreadable === 0) return null
    const label = unreadable > 0 ? t('studyBrowser.slicesUnreadable', { count: unreadable }) : t('studyBrowser.slicesLoaded')
    const Icon = unreadable > 0 ? TriangleAlert : CircleCheck
    return (
      <small role="status" aria-label={label} className={`${styles.load} ${unreadable > 0 ? styles.unreadable : styles.loaded}`}>
        <Icon aria-hidden />
        <span {...tooltip(label)}>{label}</span>
      </small>
    )
  }
  const { loaded, total } = progress
  return (
    <small className={styles.load}>
      <span>{t('studyBrowser.loadingSlices')}</span>
      <span className={styles.loadCount}>{t('studyBrowser.loadingSliceCount', { loaded, total })}</span>
      <span className={styles.bar}>
        <ProgressBar label={t('studyBrowser.loadingSlices')} value={loaded / total} total={total} />
      </span>
    </small>
  )
}

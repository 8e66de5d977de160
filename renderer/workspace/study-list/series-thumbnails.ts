/**
 * Makes small pictures for the series in the study list. The images in the cells come first: no picture is made before
 * the first image is on screen, and only rows in or near the view get one. While a disc is being read, pictures are
 * made only of files that have already been read from it.
 */
import { useEffect } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { getInstanceFrameCount, pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { MAX_THUMBNAIL_TARGET_PATHS } from '#shared/settings/limits.ts'
import { isOpticalReadAborted } from '#shared/errors/read-aborted.ts'
import { progressUidFor, seriesLoadProgressFor } from '#shared/studies/series-queries.ts'
import type { DicomIndex, IndexSeries, IndexStudy } from '#shared/studies/study-index.ts'
import { reportUsage } from '../../analytics/index.ts'
import { thumbnailOf } from '../../imaging/index.ts'
import { isBusy, isFullyLoaded, loosePathKey, scanSession, seriesLoadProgress, whenFilesMayBeBack } from '../../session/index.ts'
import { endAll, isMarked } from '../../ui/index.ts'
import { areDiagnosticsOn } from '../../viewer/index.ts'

/** The side of a picture in the list, in CSS pixels. */
const THUMBNAIL_SIZE = 52

const PIXEL_RATIO = 2
const JOBS_AT_ONCE = 2
const MAX_THUMBNAILS = 1000
/** A larger image would block the page for longer than its picture is worth. */
const MAX_PIXELS = 100_000_000
const REGISTER_AFTER_MS = 200

const SWITCHED_OFF_KEY = 'orvelle.e2eDisableThumbnails'
/** Scripts that drive the window from outside can have it without these pictures, and so without what is read for them. */
let areSwitchedOff = false

/** The frame whose picture stands for a series. */
export type ThumbnailTarget = {
  /** Identifies the picture. All phases of a series share one. */
  readonly key: string
  readonly series: IndexSeries
  readonly instance: InstanceRecord
  /** The number of the frame in its file, counted from 0. */
  readonly frame: number
}

/** `picture` is null for an image that cannot be shown. */
type Thumbnail = { readonly target: ThumbnailTarget; readonly picture: ImageData | null }

const middleOf = (count: number): number => Math.floor((count - 1) / 2)

/** Keeps the target of each series. As long as it is the same object, the row of the series need not render again. */
const targets = new WeakMap<IndexSeries, ThumbnailTarget | undefined>()

/** The key of a row's picture. Phases share one, unless they show different things, such as b-values. */
export const thumbnailKeyOf = (series: IndexSeries): string => (series.isPhaseOfTime ? progressUidFor(series) : series.seriesInstanceUID)

/**
 * Chooses the middle image of a series. For a phase that differs in time alone, it is that of the first phase. Answers undefined for a
 * series without images.
 */
export function thumbnailTarget(row: IndexSeries, study: IndexStudy): ThumbnailTarget | undefined {
  const isFirstPhase = ({ phaseOf, phaseIndex }: IndexSeries) => phaseOf === row.phaseOf && phaseIndex === 1
  const series = (row.isPhaseOfTime && study.series.find(isFirstPhase)) || row
  if (!targets.has(series)) targets.set(series, middleImage(series))
  return targets.get(series)
}

function middleImage(series: IndexSeries): ThumbnailTarget | undefined {
  const images = series.kind ? [] : pickDisplayableInstances(series.instances)
  const instance = images[middleOf(images.length)]
  if (!instance || (instance.rows ?? 0) * (instance.columns ?? 0) > MAX_PIXELS) return undefined
  return { key: thumbnailKeyOf(series), series, instance, frame: middleOf(getInstanceFrameCount(instance)) }
}

export const thumbnails = createStore<ReadonlyMap<string, Thumbnail>>(() => new Map())
/** The targets of all rows that are mounted. */
const wanted = new Set<ThumbnailTarget>()

type Work = {
  /** The keys of the pictures that are being made. */
  readonly underWay: Set<string>
  /** The files of a disc that the host holds in memory. */
  readonly readFiles: Set<string>
}

const noWork = (): Work => ({ underWay: new Set(), readFiles: new Set() })

/** Replaced when another source opens. Work for the earlier source then finds that it is no longer current. */
let work = noWork()

const isSameImage = (a: ThumbnailTarget, b: ThumbnailTarget): boolean =>
  a.instance.filePath === b.instance.filePath && a.instance.sopInstanceUID === b.instance.sopInstanceUID && a.frame === b.frame

function isDue(target: ThumbnailTarget): boolean {
  const { key, instance, series } = target
  if (work.underWay.has(key)) return false
  const session = scanSession.getState()
  const made = thumbnails.getState().get(key)
  // A series that grows has another image in its middle each time. The picture is made again only when the scan has ended.
  if (made && (isBusy(session) || isSameImage(made.target, target))) return false
  if (session.scanSource !== 'cd' || !isBusy(session)) return true
  return (
    work.readFiles.has(loosePathKey(instance.filePath)) ||
    isFullyLoaded(seriesLoadProgressFor(series, seriesLoadProgress.getState().bySeries))
  )
}

function makeWanted(): void {
  if (areSwitchedOff || !scanSession.getState().firstImageSettled) return
  for (const target of wanted) {
    if (work.underWay.size >= JOBS_AT_ONCE) return
    if (isDue(target)) void make(target, work)
  }
}

async function make(target: ThumbnailTarget, own: Work): Promise<void> {
  const { key, instance, frame } = target
  const startedAt = performance.now()
  own.underWay.add(key)
  let picture: ImageData | null | undefined
  try {
    picture = await thumbnailOf(instance, frame, THUMBNAIL_SIZE * PIXEL_RATIO)
  } catch (error) {
    // A read that was stopped says nothing about the file. Any other error is reported by the cell that shows the series.
    if (!isOpticalReadAborted(error)) picture = null
  }
  own.underWay.delete(key)
  if (own !== work) return
  if (picture !== undefined) keep({ target, picture })
  if (picture) reportUsage({ type: 'thumbnailMade', durationMs: performance.now() - startedAt })
  makeWanted()
}

function keep(thumbnail: Thumbnail): void {
  const next = new Map(thumbnails.getState())
  next.delete(thumbnail.target.key)
  next.set(thumbnail.target.key, thumbnail)
  const [oldest] = next.keys()
  if (next.size > MAX_THUMBNAILS) next.delete(oldest!)
  thumbnails.setState(next, true)
}

async function tryFailedAgain(): Promise<void> {
  const own = work
  for (const target of wanted) {
    if (own === work && !own.underWay.has(target.key) && thumbnails.getState().get(target.key)?.picture === null) await make(target, own)
  }
}

/** Asks for a picture. Answers the function that withdraws this. */
export function wantThumbnail(target: ThumbnailTarget): () => void {
  wanted.add(target)
  makeWanted()
  return () => void wanted.delete(target)
}

/** Undefined as long as the picture is not known. Null when there is none. */
export function useThumbnail(target: ThumbnailTarget | undefined): ImageData | null | undefined {
  useEffect(() => (target ? wantThumbnail(target) : undefined), [target])
  return useStore(thumbnails, (made) => (target ? made.get(target.key)?.picture : null))
}

function targetPaths(index: DicomIndex): string[] {
  const studies = index.patients.flatMap((patient) => patient.studies)
  const targets = studies.flatMap((study) => study.series.map((series) => thumbnailTarget(series, study)?.instance.filePath))
  return [...new Set(targets)].filter((path) => path !== undefined).slice(0, MAX_THUMBNAIL_TARGET_PATHS)
}

/** Makes the small pictures of the study list as images arrive, until the answered function is called. */
export function followThumbnails(): () => void {
  let registering: ReturnType<typeof setTimeout> | undefined
  areSwitchedOff = areDiagnosticsOn() && isMarked(SWITCHED_OFF_KEY)

  /** Tells the host which files are needed. It reports when it has read one of them from the disc. */
  const registerFiles = () => {
    clearTimeout(registering)
    const { scanSource, firstImageSettled, index } = scanSession.getState()
    if (areSwitchedOff || scanSource !== 'cd' || !firstImageSettled || !index) return
    registering = setTimeout(() => void vexa.registerThumbnailTargets(targetPaths(index)), REGISTER_AFTER_MS)
  }

  return endAll([
    scanSession.subscribe((now, before) => {
      if (now.epoch !== before.epoch) {
        work = noWork()
        wanted.clear()
        thumbnails.setState(new Map(), true)
      }
      if (now.firstImageSettled !== before.firstImageSettled || isBusy(now) !== isBusy(before)) makeWanted()
      if (now.firstImageSettled !== before.firstImageSettled || now.index !== before.index) registerFiles()
    }),
    seriesLoadProgress.subscribe(() => {
      if (scanSession.getState().scanSource === 'cd') makeWanted()
    }),
    vexa.onThumbnailSourceReady(({ filePath }) => {
      work.readFiles.add(loosePathKey(filePath))
      makeWanted()
    }),
    whenFilesMayBeBack(() => void tryFailedAgain()),
    () => clearTimeout(registering),
  ])
}

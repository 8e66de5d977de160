/** Questions about a study index that is already built. */
import { getInstanceFrameCount, isNonImageKind, pickDisplayableInstances } from '../images/instance-predicates.ts'
import type { InstanceRecord } from '../images/instance-record.ts'
import { remember } from '../remember.ts'
import type { DicomIndex, IndexSeries } from './study-index.ts'

export type SeriesLoadProgress = {
  /** Counts files that could not be read too, since the page does not wait for them. */
  readonly loaded: number
  readonly total: number
  /** How many files could not be read. Absent as long as not all have been tried. */
  readonly failed?: number
}

/** The key under which reading a series is counted. All phases of one series share it. */
export function progressUidFor(series: IndexSeries): string {
  return series.phaseOf ?? series.seriesInstanceUID
}

export function seriesLoadProgressFor(
  series: IndexSeries,
  progress: ReadonlyMap<string, SeriesLoadProgress> | undefined,
): SeriesLoadProgress | undefined {
  const known = progress?.get(series.seriesInstanceUID) ?? progress?.get(progressUidFor(series))
  // The host counts by the UID in the files, while the identifier of a row may differ from it where a series stands
  // under two studies.
  return known ?? progress?.get(series.instances[0]?.seriesInstanceUID ?? '')
}

const countFrames = remember((instances: readonly InstanceRecord[]): number => {
  let count = 0
  for (const image of pickDisplayableInstances(instances)) count += getInstanceFrameCount(image)
  return count
})

/** The frames of all images of the series together. */
export const getSeriesFrameCount = ({ instances }: Pick<IndexSeries, 'instances'>): number => countFrames(instances)

type PhaseSibling = {
  readonly seriesInstanceUID: string
  readonly phaseIndex: number
  readonly phaseCount: number
}

/** All phases of the series that the given phase belongs to, in order. Answers none when the phases contradict each other. */
export function phaseSiblingsInStudy(series: readonly IndexSeries[], seriesInstanceUID: string): PhaseSibling[] {
  const current = series.find((row) => row.seriesInstanceUID === seriesInstanceUID)
  const phaseCount = current?.phaseCount ?? 0
  if (!current?.phaseOf || current.phaseIndex === undefined || phaseCount < 2) return []
  const siblings: PhaseSibling[] = []
  for (const { seriesInstanceUID, phaseIndex, ...row } of series) {
    if (row.phaseOf !== current.phaseOf || row.phaseCount !== phaseCount || phaseIndex === undefined) continue
    if (!Number.isInteger(phaseIndex) || phaseIndex < 1 || phaseIndex > phaseCount) continue
    if (siblings[phaseIndex]) return []
    siblings[phaseIndex] = { seriesInstanceUID, phaseIndex, phaseCount }
  }
  return siblings[current.phaseIndex] ? siblings.filter(Boolean) : []
}

/** The identifier of the series that was split, for a phase. For anything else, the given identifier. */
export const parentSeriesUid = (seriesInstanceUID: string): string => seriesInstanceUID.replace(/:phase:\d+$/, '')

/**
 * The identifier that the row has when no other study with such a series is open. What is kept for longer than a session goes by
 * this one.
 */
export const lastingSeriesUid = (seriesInstanceUID: string): string => seriesInstanceUID.replace(/^([^:]*):(?!phase:)[^:]+/, '$1')

/**
 * Finds the row that now stands for a series that was known by this identifier. While headers arrive, a series may
 * split into phases, phases may become one series again, and a series may move to another study. Of several phases the
 * one that holds the shown image is taken, or else the first.
 */
export function followSeries(index: DicomIndex, seriesInstanceUID: string, holdsShown: (row: IndexSeries) => boolean = () => false): IndexSeries | undefined {
  const parentUid = parentSeriesUid(seriesInstanceUID)
  let phase: IndexSeries | undefined
  let parent: IndexSeries | undefined
  let holder: IndexSeries | undefined
  for (const row of allSeries(index)) {
    if (row.seriesInstanceUID === seriesInstanceUID) return row
    if (row.seriesInstanceUID === parentUid) parent = row
    const isShown = holdsShown(row)
    if (isShown) holder = row
    if (row.phaseOf === parentUid && (!phase || isShown)) phase = row
  }
  return parent ?? phase ?? holder
}

/** Counts the series of images. The phases of one series count once. */
export function countParentImageSeries(index: DicomIndex): number {
  const uids = new Set<string>()
  for (const series of allSeries(index)) if (!isNonImageKind(series.kind)) uids.add(progressUidFor(series))
  return uids.size
}

function* allSeries({ patients }: DicomIndex): Generator<IndexSeries> {
  for (const { studies } of patients) for (const { series } of studies) yield* series
}

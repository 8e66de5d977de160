/** Questions that the pages ask of a built index. */
import { getInstanceFrameCount, isNonImageKind, pickDisplayableInstances } from '../images/instance-predicates.ts'
import type { InstanceRecord } from '../images/instance-record.ts'
import { remember } from '../remember.ts'
import type { DicomIndex, IndexSeries, IndexStudy } from './study-index.ts'

export type SeriesLoadProgress = {
  /** Files that could not be read count too, since nothing more is to be waited for. */
  readonly loaded: number
  readonly total: number
  /** How many of them could not be read; absent where nobody has tried them all. */
  readonly failed?: number
}

/** The key under which a series' reading is counted: all phases of one series share it. */
export function progressUidFor(series: IndexSeries): string {
  return series.phaseOf ?? series.seriesInstanceUID
}

export function seriesLoadProgressFor(
  series: IndexSeries,
  progress: ReadonlyMap<string, SeriesLoadProgress> | undefined,
): SeriesLoadProgress | undefined {
  const known = progress?.get(series.seriesInstanceUID) ?? progress?.get(progressUidFor(series))
  // Whoever reads the files knows them by the series that they name, which may stand under two studies.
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

/** All phases of the series that the given phase belongs to, in order; none when they contradict each other. */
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

/** A phase is named after the series that was split; everything else is its own parent. */
export const parentSeriesUid = (seriesInstanceUID: string): string => seriesInstanceUID.replace(/:phase:\d+$/, '')

/**
 * The row that now stands for a series that was known by this identifier. A series splits into phases, or phases
 * become one series again, while headers arrive; of several phases the one that holds the shown file is meant. It may
 * also turn out to belong to another study.
 */
export function followSeries(index: DicomIndex, seriesInstanceUID: string, shownFile?: string): IndexSeries | undefined {
  const parentUid = parentSeriesUid(seriesInstanceUID)
  let phase: IndexSeries | undefined
  let parent: IndexSeries | undefined
  let holder: IndexSeries | undefined
  for (const row of allSeries(index)) {
    if (row.seriesInstanceUID === seriesInstanceUID) return row
    if (row.seriesInstanceUID === parentUid) parent = row
    const holdsFile = shownFile !== undefined && row.instances.some((instance) => instance.filePath === shownFile)
    if (holdsFile) holder = row
    if (row.phaseOf === parentUid && (!phase || holdsFile)) phase = row
  }
  return parent ?? phase ?? holder
}

/** Files that the browser lists although they are no images, so that they do not count as skipped. */
export function countIndexedSkippedExemptFiles(index: DicomIndex | null | undefined): number {
  let count = 0
  for (const study of allStudies(index)) {
    count += study.presentationStates.length + study.keyObjects.length
    // Documents have a count of their own in the scan's figures.
    for (const { kind, instances } of study.series) if (kind && kind !== 'document') count += instances.length
  }
  return count
}

/** Image series; the phases of one series count once. */
export function countParentImageSeries(index: DicomIndex): number {
  const uids = new Set<string>()
  for (const series of allSeries(index)) if (!isNonImageKind(series.kind)) uids.add(progressUidFor(series))
  return uids.size
}

function* allStudies(index: DicomIndex | null | undefined): Generator<IndexStudy> {
  for (const patient of index?.patients ?? []) yield* patient.studies
}

function* allSeries(index: DicomIndex): Generator<IndexSeries> {
  for (const study of allStudies(index)) yield* study.series
}

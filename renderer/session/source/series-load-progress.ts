/** Counts how many files of each series have been read. The host reads them in advance, and the cells when they show them. */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { countMissingFrames } from '#shared/images/instance-predicates.ts'
import { remember } from '#shared/remember.ts'
import type { CdFillRow } from '#shared/studies/scan-records.ts'
import { progressUidFor, seriesLoadProgressFor, type SeriesLoadProgress } from '#shared/studies/series-queries.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'

type SeriesLoadProgressMap = ReadonlyMap<string, SeriesLoadProgress>

export type SeriesLoadState = {
  /** By series UID. Each phase that a cell loads has its own entry. Entries that do not change stay the same objects. */
  readonly bySeries: SeriesLoadProgressMap
  /** What the host has read. It knows no phases, so the entry of a series is about all of them. */
  readonly byHost: SeriesLoadProgressMap
}

const NOTHING_READ: SeriesLoadState = { bySeries: new Map(), byHost: new Map() }

export const seriesLoadProgress = createStore(() => NOTHING_READ)

export function useSeriesLoadProgress(series: IndexSeries): SeriesLoadProgress | undefined {
  return useStore(seriesLoadProgress, ({ bySeries }) => seriesLoadProgressFor(series, bySeries))
}

const countDamaged = remember((instances: IndexSeries['instances']): number => instances.filter(({ isDamaged }) => isDamaged).length)

/**
 * A cell knows best which images cannot be shown, since it has tried to decode each. Until then the count is that of the
 * host, which has only read the files and seen which of them end too soon.
 */
export function countUnreadableFiles({ bySeries, byHost }: SeriesLoadState, series: IndexSeries): number {
  const unread = byHost.get(progressUidFor(series))?.failed ?? 0
  const failed = seriesLoadProgressFor(series, bySeries)?.failed ?? Math.max(unread, countDamaged(series.instances))
  return failed + countMissingFrames(series.instances)
}

export const useUnreadableFiles = (series: IndexSeries): number =>
  useStore(seriesLoadProgress, (state) => countUnreadableFiles(state, series))

export const isFullyLoaded = (progress: SeriesLoadProgress | undefined): boolean =>
  progress !== undefined && progress.total > 0 && progress.loaded >= progress.total

/** The state after the host has said what it has read. Where a cell has loaded more than that, the cell's count stays. */
export function afterHostRows({ bySeries }: SeriesLoadState, rows: readonly CdFillRow[]): SeriesLoadState {
  const byHost = new Map<string, SeriesLoadProgress>()
  const changed: [string, SeriesLoadProgress][] = []
  for (const { seriesUID, total, failed = 0, ...row } of rows) {
    if (!seriesUID || total <= 0) continue
    const loaded = row.loaded + failed
    byHost.set(seriesUID, { loaded, total, ...(failed > 0 && { failed }) })
    const known = bySeries.get(seriesUID)
    const most = Math.min(total, Math.max(loaded, known?.loaded ?? 0))
    if (known?.loaded !== most || known.total !== total) changed.push([seriesUID, { ...known, loaded: most, total }])
  }
  return { byHost, bySeries: changed.length > 0 ? new Map([...bySeries, ...changed]) : bySeries }
}

/** The state after a cell has said how far it is with its series. The progress is null once it has stopped loading. */
export function afterCellProgress(state: SeriesLoadState, seriesUID: string, progress: SeriesLoadProgress | null): SeriesLoadState {
  const { bySeries, byHost } = state
  const known = bySeries.get(seriesUID)
  const next = progress && progress.total > 0 ? progress : byHost.get(seriesUID)
  if (!next) {
    if (!known || isFullyLoaded(known)) return state
    const others = new Map(bySeries)
    others.delete(seriesUID)
    return { byHost, bySeries: others }
  }
  // Host and cell count the same files. The higher count is right, and from the lower one only the failures are new.
  const isBehind = known !== undefined && known.total >= next.total && known.loaded >= next.loaded
  const failed = progress?.failed ?? known?.failed
  if (isBehind && failed === known.failed) return state
  return { byHost, bySeries: new Map(bySeries).set(seriesUID, { ...(isBehind ? known : next), failed }) }
}

export function noteHostReading(rows: readonly CdFillRow[]): void {
  seriesLoadProgress.setState((state) => afterHostRows(state, rows))
}

export function noteCellProgress(seriesUID: string, progress: SeriesLoadProgress | null): void {
  seriesLoadProgress.setState((state) => afterCellProgress(state, seriesUID, progress))
}

/** Call when the host stops reading. Series that it has read in part then show no progress until a cell loads them. */
export function noteReadingStopped(): void {
  seriesLoadProgress.setState(({ bySeries }) => ({
    byHost: new Map(),
    bySeries: new Map([...bySeries].filter(([, progress]) => isFullyLoaded(progress))),
  }))
}

export function clearSeriesLoadProgress(): void {
  seriesLoadProgress.setState(NOTHING_READ)
}

/** Puts series into cells without the user: one as soon as there is one, the others once the scan has ended. */
import { followSeries, getSeriesFrameCount } from '#shared/studies/series-queries.ts'
import type { DicomIndex, IndexSeries } from '#shared/studies/study-index.ts'
import { endAll } from '../../ui/index.ts'
import type { Cell, Grid, ListedSeries } from '../../viewer/index.ts'
import { findSeries, listedSeries } from '../source/find-series.ts'
import { pathKey } from '../source/loose-path-key.ts'
import { isBusy, scanSession } from '../source/scan-session.ts'
import { whyNotShown } from '../source/why-not-shown.ts'
import { fillSlots, grid, visibleSlotCount } from './grid.ts'

export type AutofillSource = {
  readonly index: DicomIndex
  /** More may still be found. */
  readonly isBusy: boolean
  /** The one file that the user asked for. */
  readonly openedFile?: string
  /**
   * A scan finds files in any order, so the series that was shown early is a matter of chance. Once all are known it
   * makes way for the one that the source always begins with.
   */
  readonly replacesEarly?: boolean
}

/** Image series in the order of the study list; of several phases the first. */
function candidates(index: DicomIndex): ListedSeries[] {
  return [...listedSeries(index).values()].filter(({ series }) => !series.kind && !whyNotShown(series) && (series.phaseIndex ?? 1) === 1)
}

/** A scout is rarely what the user came for. While a scan still runs, something better is on its way. */
const isScout = ({ instances }: IndexSeries): boolean => instances[0]?.imageType?.includes('LOCALIZER') ?? false

function largest(rows: readonly IndexSeries[]): IndexSeries | undefined {
  let found: IndexSeries | undefined
  let most = 0
  for (const series of rows) {
    const frames = getSeriesFrameCount(series)
    if (frames <= most) continue
    found = series
    most = frames
  }
  return found
}

function seriesOfFile(index: DicomIndex, file: string): IndexSeries | undefined {
  const key = pathKey(file)
  for (const { series } of listedSeries(index).values()) {
    if (series.instances.some(({ filePath }) => pathKey(filePath) === key)) return series
  }
  return undefined
}

function firstSeries({ index, isBusy, openedFile }: AutofillSource): IndexSeries | undefined {
  const rows = candidates(index).map(({ series }) => series)
  const wanted = openedFile && seriesOfFile(index, openedFile)
  return wanted || largest(rows.filter((row) => !isScout(row))) || (isBusy ? undefined : largest(rows))
}

/** The other series, those of the same study before those of the same patient: side by side they belong together. */
function companions(index: DicomIndex, shown: readonly (string | null)[], beside: string | null): string[] {
  const neighbour = findSeries(index, beside)
  const distance = ({ patient, study }: ListedSeries) => (study === neighbour?.study ? 0 : patient === neighbour?.patient ? 1 : 2)
  const others = candidates(index).filter(({ series }) => !shown.includes(series.seriesInstanceUID))
  return others.toSorted((a, b) => distance(a) - distance(b)).map(({ series }) => series.seriesInstanceUID)
}

type Slots = Pick<Grid, 'layoutPreset' | 'activeSlot'> & { readonly series: readonly (string | null)[] }

/** Only empty slots are filled: what a cell shows, or the user chose, stays. */
export function filledSlots({ series, activeSlot, layoutPreset }: Slots, source: AutofillSource): readonly (string | null)[] {
  const filled = [...series]
  const visible = visibleSlotCount(layoutPreset)
  if (source.replacesEarly || filled.slice(0, visible).every((uid) => uid === null)) {
    filled[activeSlot] = firstSeries(source)?.seriesInstanceUID ?? filled[activeSlot] ?? null
  }
  if (source.isBusy) return filled
  const shown = filled.slice(0, visible)
  const others = companions(source.index, shown, shown[activeSlot] ?? shown.find(Boolean) ?? null)
  for (let slot = 0; slot < visible; slot++) filled[slot] ??= others.shift() ?? null
  return filled
}

/** While headers arrive, a series may split into phases: its cell goes on with the one that holds the image on screen. */
function followed({ seriesUID, listed, state }: Cell, index: DicomIndex): { readonly uid: string | null; readonly start: number } {
  const shownFile = listed.getState().series.instances[state.getState().sliceIndex - 1]?.filePath
  const row = followSeries(index, seriesUID, shownFile)
  if (!row) return { uid: null, start: 0 }
  const shownIndex = row.instances.findIndex(({ filePath }) => filePath === shownFile)
  return { uid: row.seriesInstanceUID, start: shownIndex + 1 }
}

/** Answers the function that ends it. */
export function followAutofill(): () => void {
  const fill = (replacesEarly = false) => {
    const session = scanSession.getState()
    const { index, scanStatus, scanSource, openedPath } = session
    if (!index || (scanStatus !== 'scanning' && scanStatus !== 'done')) return
    const { cells, activeSlot, layoutPreset } = grid.getState()
    const starts: Record<number, number> = {}
    const series = cells.map((cell, slot) => {
      if (!cell || findSeries(index, cell.seriesUID)) return cell?.seriesUID ?? null
      const { uid, start } = followed(cell, index)
      starts[slot] = start
      return uid
    })
    const openedFile = scanSource === 'file' ? (openedPath ?? undefined) : undefined
    fillSlots(filledSlots({ activeSlot, layoutPreset, series }, { index, isBusy: isBusy(session), openedFile, replacesEarly }), starts)
  }

  return endAll([
    scanSession.subscribe((now, before) => {
      // A directory lists everything at once, so there the first choice is the same each time.
      const hasScanEnded = before.scanStatus === 'scanning' && now.scanStatus === 'done' && !now.scanEnriching
      if (now.index !== before.index || isBusy(now) !== isBusy(before)) fill(hasScanEnded && !now.isTouched)
    }),
    grid.subscribe((now, before) => {
      if (now.layoutPreset !== before.layoutPreset) fill()
    }),
  ])
}

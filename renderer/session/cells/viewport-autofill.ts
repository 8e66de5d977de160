/** Puts series into cells without the user: one as soon as there is one, the others once the scan has ended. */
import { followSeries } from '#shared/series-queries.ts'
import { isViewableSeries, type DicomIndex, type IndexSeries } from '#shared/study-index.ts'
import { slotRuntime } from '../../viewer/index.ts'
import { findSeries, seriesPlaces } from '../source/find-series.ts'
import { framesOf } from '../source/index-counts.ts'
import { pathKey } from '../source/path-key.ts'
import { isBusy, scanSession } from '../source/scan-session.ts'
import { setSlotSeries, viewportSlots, visibleSlotCount, type SlotStart, type ViewportSlotsState } from './viewport-slots.ts'

export type AutofillSource = {
  readonly index: DicomIndex
  /** More may still be found. */
  readonly isBusy: boolean
  /** The one file that the user asked for. */
  readonly openedFile?: string
}

/** Image series in the order of the study list; of several phases the first. */
function candidates(index: DicomIndex): IndexSeries[] {
  const rows = [...seriesPlaces(index).values()].map(({ series }) => series)
  return rows.filter((series) => isViewableSeries(series) && (series.phaseIndex ?? 1) === 1)
}

/** A scout is rarely what the user came for. While a scan still runs, something better is on its way. */
const isScout = ({ instances }: IndexSeries): boolean => instances[0]?.imageType?.includes('LOCALIZER') ?? false

function largest(rows: readonly IndexSeries[]): IndexSeries | undefined {
  let found: IndexSeries | undefined
  let most = 0
  for (const series of rows) {
    const frames = framesOf(series)
    if (frames <= most) continue
    found = series
    most = frames
  }
  return found
}

function seriesOfFile(index: DicomIndex, file: string): IndexSeries | undefined {
  const key = pathKey(file)
  for (const { series } of seriesPlaces(index).values()) {
    if (series.instances.some(({ filePath }) => pathKey(filePath) === key)) return series
  }
  return undefined
}

/** Only empty slots are filled: what a cell shows, or the user chose, stays. */
export function filledSlots(
  { series, activeSlot, layoutPreset }: ViewportSlotsState,
  { index, isBusy, openedFile }: AutofillSource,
): readonly (string | null)[] {
  const filled = [...series]
  const visible = visibleSlotCount(layoutPreset)
  if (filled.slice(0, visible).every((uid) => uid === null)) {
    const rows = candidates(index)
    const others = rows.filter((row) => !isScout(row))
    const first = (openedFile && seriesOfFile(index, openedFile)) || largest(others) || (isBusy ? undefined : largest(rows))
    filled[activeSlot] = first?.seriesInstanceUID ?? null
  }
  if (isBusy) return filled
  const shown = new Set(filled.slice(0, visible))
  const others = candidates(index).filter(({ seriesInstanceUID }) => !shown.has(seriesInstanceUID))
  for (let slot = 0; slot < visible; slot++) filled[slot] ??= others.shift()?.seriesInstanceUID ?? null
  return filled
}

/** While headers arrive, a series may split into phases: its cell goes on with the one that holds the image on screen. */
function followed(slot: number, seriesUID: string, before: DicomIndex | null, index: DicomIndex): SlotStart & { readonly uid: string | null } {
  const { sliceIndex, voi } = slotRuntime(slot).getState()
  const shownFile = findSeries(before, seriesUID)?.series.instances[sliceIndex - 1]?.filePath
  const row = followSeries(index, seriesUID, shownFile)
  if (!row) return { uid: null }
  const place = row.instances.findIndex(({ filePath }) => filePath === shownFile)
  return { uid: row.seriesInstanceUID, sliceIndex: place + 1, voi }
}

/** Answers the function that ends it. */
export function followAutofill(): () => void {
  let knownIndex: DicomIndex | null = null

  const fill = () => {
    const { index, scanStatus, scanSource, openedPath, ...rest } = scanSession.getState()
    const before = knownIndex
    knownIndex = index
    if (!index || (scanStatus !== 'scanning' && scanStatus !== 'done')) return
    const slots = viewportSlots.getState()
    const starts: Record<number, SlotStart> = {}
    const series = slots.series.map((uid, slot) => {
      if (uid === null || findSeries(index, uid)) return uid
      const { uid: next, ...start } = followed(slot, uid, before, index)
      starts[slot] = start
      return next
    })
    const openedFile = scanSource === 'file' ? (openedPath ?? undefined) : undefined
    const busy = isBusy({ scanStatus, scanEnriching: rest.scanEnriching })
    setSlotSeries(filledSlots({ ...slots, series }, { index, isBusy: busy, openedFile }), starts)
  }

  const stops = [
    scanSession.subscribe((now, before) => {
      if (now.index !== before.index || isBusy(now) !== isBusy(before)) fill()
    }),
    viewportSlots.subscribe((now, before) => {
      if (now.layoutPreset !== before.layoutPreset) fill()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

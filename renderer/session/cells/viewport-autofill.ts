/** Fills empty cells by itself: the first as soon as a series is found, the others once the scan has ended. */
import { followSeries, getSeriesFrameCount, parentSeriesUid } from '#shared/studies/series-queries.ts'
import type { DicomIndex, IndexSeries } from '#shared/studies/study-index.ts'
import { pathOfImage, type ImageId } from '../../imaging/index.ts'
import { endAll } from '../../ui/index.ts'
import { shownSlots, stackFramesOf, type Cell, type Grid, type ListedSeries } from '../../viewer/index.ts'
import { findSeries, listedSeries, personOf } from '../source/find-series.ts'
import { loosePathKey } from '../source/loose-path-key.ts'
import { scanSession } from '../source/scan-session.ts'
import { isBusy } from '../source/scan-state.ts'
import { whyNotShown } from '../source/why-not-shown.ts'
import { fillSlots, grid, type SlotStart } from './grid.ts'

export type AutofillSource = {
  readonly index: DicomIndex
  /** Whether the scan may still find more series. */
  readonly isBusy: boolean
  /** Set if the user has opened a single file, whose series then comes first. */
  readonly openedFile?: string
}

/** All series of images in the order of the study list. Of a series in several phases only the first phase is among them. */
function candidates(index: DicomIndex): ListedSeries[] {
  return [...listedSeries(index).values()].filter(({ series }) => !series.kind && !whyNotShown(series) && (series.phaseIndex ?? 1) === 1)
}

/** Scouts only serve to plan a scan. One is shown first only if nothing else is found. */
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
  const key = loosePathKey(file)
  for (const { series } of listedSeries(index).values()) {
    if (series.instances.some(({ filePath }) => loosePathKey(filePath) === key)) return series
  }
  return undefined
}

function firstSeries({ index, isBusy, openedFile }: AutofillSource): IndexSeries | undefined {
  const rows = candidates(index).map(({ series }) => series)
  const wanted = openedFile && seriesOfFile(index, openedFile)
  return wanted || largest(rows.filter((row) => !isScout(row))) || (isBusy ? undefined : largest(rows))
}

/**
 * Series for the cells beside this one: first those of the same study, since the right breast of one year and that of another are no
 * pair, then others of the same patient.
 */
function companions(index: DicomIndex, shown: readonly (string | null)[], beside: string | null): string[] {
  const neighbour = findSeries(index, beside)
  const others = candidates(index).filter((row) => personOf(row) === personOf(neighbour) && !shown.includes(row.series.seriesInstanceUID))
  const isOfStudy = ({ study }: ListedSeries) => study === neighbour?.study
  return [...others.filter(isOfStudy), ...others.filter((row) => !isOfStudy(row))].map(({ series }) => series.seriesInstanceUID)
}

type Slots = Pick<Grid, 'layoutPreset' | 'slotOrder' | 'activeSlot'> & { readonly series: readonly (string | null)[] }

/** Answers the series for all slots. Only slots that are empty get another one. */
export function filledSlots({ series, activeSlot, ...layout }: Slots, source: AutofillSource): readonly (string | null)[] {
  const filled = [...series]
  const slots = shownSlots(layout)
  const shown = () => slots.map((slot) => filled[slot] ?? null)
  if (shown().every((uid) => uid === null)) {
    filled[activeSlot] = firstSeries(source)?.seriesInstanceUID ?? filled[activeSlot] ?? null
  }
  if (source.isBusy) return filled
  const others = companions(source.index, shown(), filled[activeSlot] ?? shown().find(Boolean) ?? null)
  for (const slot of slots) filled[slot] ??= others.shift() ?? null
  return filled
}

/** Once this many files of a series have turned out to be other images, the rest is expected to be others too. */
const WRONG_FILES_TRIED = 3

/**
 * The directory of a disc may tell of images that the disc no longer holds. Whether the first headers have shown this of the
 * series for which a cell waits. Its row leaves the list only with the last header, which may take minutes.
 */
function isMistaken({ listed, state }: Cell): boolean {
  const first = listed.getInitialState().series
  const left = listed.getState().series.instances
  const isWaiting = !first.kind && state.getState().sliceTotal === 0
  return isWaiting && first.instances.length - left.length >= WRONG_FILES_TRIED && left.every(({ isUnread }) => isUnread)
}

/** The series of images to which the file belongs that the cell was to show first. */
function seriesOfFirstFile({ listed }: Cell, index: DicomIndex): IndexSeries | undefined {
  const found = seriesOfFile(index, listed.getInitialState().series.instances[0]?.filePath ?? '')
  return found?.kind ? undefined : found
}

/** The image that the user has on screen. Undefined while he has done nothing in the cell, in a series or in its first phase. */
function heldImage({ state, loader, listed }: Cell): ImageId | undefined {
  const isAsOpened = !loader.state.getState().isTouched && (listed.getState().series.phaseIndex ?? 1) === 1
  return isAsOpened ? undefined : state.getState().imageId
}

function holds({ instances }: IndexSeries, image: ImageId): boolean {
  const path = pathOfImage(image)
  return instances.some(({ filePath }) => filePath === path) && stackFramesOf(instances).some(({ imageId }) => imageId === image)
}

/**
 * The headers may show that a series has several phases, which replace it in the list. A cell that the user has left as it was
 * opened then begins with the first phase. Any other goes on with the phase that has the image on screen. Answers also that image.
 */
function followed(cell: Cell, index: DicomIndex): { readonly uid: string | null; readonly imageId?: ImageId | undefined } {
  const held = heldImage(cell)
  const holdsShown = (row: IndexSeries) => held !== undefined && holds(row, held)
  const row = followSeries(index, parentSeriesUid(cell.seriesUID), holdsShown)
  if (!row) return { uid: seriesOfFirstFile(cell, index)?.seriesInstanceUID ?? null }
  return { uid: row.seriesInstanceUID, ...(holdsShown(row) && { imageId: held }) }
}

/** Whether the scan has found more phases and numbered them anew, so that the row of the cell is another phase than the one on screen. */
function isOtherPhase(cell: Cell, { series }: ListedSeries): boolean {
  const held = series.phaseOf && heldImage(cell)
  return held !== undefined && !holds(series, held)
}

/** Fills cells whenever series are found or the layout changes. Answers the function that ends it. */
export function followAutofill(): () => void {
  const fill = () => {
    const session = scanSession.getState()
    const { index, scanStatus, scanSource, openedPath } = session
    if (!index || (scanStatus !== 'scanning' && scanStatus !== 'done')) return
    const { cells, activeSlot, layoutPreset, slotOrder } = grid.getState()
    const starts: Record<number, SlotStart> = {}
    const series = cells.map((cell, slot) => {
      if (!cell) return null
      const row = findSeries(index, cell.seriesUID)
      if (row && !isOtherPhase(cell, row)) return (isMistaken(cell) && seriesOfFirstFile(cell, index)?.seriesInstanceUID) || cell.seriesUID
      const { uid, imageId } = followed(cell, index)
      starts[slot] = { imageId, from: imageId === undefined ? undefined : cell }
      return uid
    })
    const openedFile = scanSource === 'file' ? (openedPath ?? undefined) : undefined
    fillSlots(filledSlots({ activeSlot, layoutPreset, slotOrder, series }, { index, isBusy: isBusy(session), openedFile }), starts)
  }

  return endAll([
    scanSession.subscribe((now, before) => {
      if (now.index !== before.index || isBusy(now) !== isBusy(before)) fill()
    }),
    grid.subscribe((now, before) => {
      if (now.layoutPreset !== before.layoutPreset) fill()
    }),
  ])
}

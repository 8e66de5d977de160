/** The cells of the window, in up to four slots. What a slot shows, and how, is known by its cell alone. */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { ImageId } from '../../imaging/index.ts'
import { leaveCells } from '../../leaving/index.ts'
import { newCellLesions, waitingLesions, type CellLesions } from '../../lesions/index.ts'
import { createCell, MAX_VIEWPORT_SLOTS, shownSlots, slotOrderIn, visibleSlotCount, type Cell, type Grid, type LayoutPreset } from '../../viewer/index.ts'
import { liveSeries } from '../source/live-series.ts'
import { scanSession, scanSessionApi } from '../source/scan-session.ts'
import { noteCellProgress } from '../source/series-load-progress.ts'
import { wholeSeries } from '../source/whole-series.ts'

type CellGrid = Grid & {
  /** One entry for each slot, also for those that the layout hides. Null where the slot is empty. */
  readonly cells: readonly (Cell | null)[]
}

const SLOTS = Array.from({ length: MAX_VIEWPORT_SLOTS }, (_, slot) => slot)

export const grid = createStore((): CellGrid => ({
  layoutPreset: '1x1',
  slotOrder: SLOTS,
  activeSlot: 0,
  isExporting: false,
  cells: SLOTS.map(() => null),
}))

export function useGrid<T>(select: (state: CellGrid) => T): T {
  return useStore(grid, select)
}

/** The cell that the user has clicked last. The study list highlights its series, and toolbar and details are about it. */
export const activeCell = ({ cells, activeSlot }: CellGrid): Cell | null => cells[activeSlot] ?? null
export const activeSeriesUID = (state: CellGrid): string | null => activeCell(state)?.seriesUID ?? null

const isFilled = (cell: Cell | null) => cell !== null
export const allCells = ({ cells }: CellGrid = grid.getState()): readonly Cell[] => cells.filter(isFilled)
export const visibleCells = (state: CellGrid = grid.getState()): readonly Cell[] =>
  shownSlots(state).map((slot) => state.cells[slot] ?? null).filter(isFilled)

/** How a series comes into its slot. */
export type SlotStart = {
  /** The image to begin with. Without one it is the first. */
  readonly imageId?: ImageId | undefined
  /** The cell that has shown these images until now. Their look stays, and so do the lesions that the user has drawn on them. */
  readonly from?: Cell | undefined
}

/** The lesions that wait for their series to come back into its slot. */
const waiting = new Map<string, CellLesions>()
const placeOf = (slot: number, seriesUID: string) => `${slot} ${seriesUID}`

function cellFor(seriesUID: string, slot: number, { imageId, from }: SlotStart, before: Cell | null): Cell | null {
  const listed = liveSeries(seriesUID)
  const lesions = from ? from.lesions.getState() : waiting.get(placeOf(slot, seriesUID))
  return listed && createCell({
    slot,
    listed,
    grid,
    isOnDisc: scanSession.getState().scanSource === 'cd',
    imageId,
    before: from ?? before,
    ...(lesions && { lesions }),
    whole: wholeSeries(seriesUID),
    onProgress: (progress) => noteCellProgress(seriesUID, progress),
    onShown: scanSessionApi.noteFirstImage,
    onGivenUp: scanSessionApi.noteNoImage,
  })
}

/**
 * Puts series into slots. All changes of what the cells show go through here. `starts` tells by slot how the series begin, and `places`
 * which slots are on screen from then on.
 */
export function fillSlots(series: readonly (string | null)[], starts: Readonly<Record<number, SlotStart>> = {}, places?: Pick<Grid, 'slotOrder' | 'activeSlot'>): void {
  const before = grid.getState().cells
  const cells = before.map((cell, slot) => {
    const uid = series[slot]
    if (uid === cell?.seriesUID) return cell
    return uid ? cellFor(uid, slot, starts[slot] ?? {}, cell) : null
  })
  if (cells.every((cell, slot) => cell === before[slot])) return
  grid.setState({ cells, ...places })
  // Undo and the saving of a lesion may still ask a cell that has gone, and must find no lesions there.
  const goOn = Object.values(starts).map(({ from }) => from)
  for (const cell of before) {
    if (!cell || cells.includes(cell)) continue
    const left = goOn.includes(cell) ? undefined : waitingLesions(cell.lesions.getState())
    if (left) waiting.set(placeOf(cell.slot, cell.seriesUID), left)
    else waiting.delete(placeOf(cell.slot, cell.seriesUID))
    cell.lesions.setState(newCellLesions(cell.viewportId), true)
  }
}

/** A hidden cell changes places with the last one in view, so that the next larger layout shows it beside the others. */
export function setActiveSlot(activeSlot: number): void {
  const { layoutPreset, slotOrder, activeSlot: before } = grid.getState()
  if (activeSlot === before) return
  const last = visibleSlotCount(layoutPreset) - 1
  const isHidden = slotOrder.indexOf(activeSlot) > last
  grid.setState({ activeSlot, slotOrder: isHidden ? slotOrder.with(slotOrder.indexOf(activeSlot), slotOrder[last]!).with(last, activeSlot) : slotOrder })
}

/** If the new layout would hide cells with measurements that are not saved, the user is asked first. Then `onApply` runs before it comes. */
export function applyLayoutPreset(layoutPreset: LayoutPreset, onApply?: () => void): void {
  const next = { layoutPreset, slotOrder: slotOrderIn(layoutPreset, grid.getState()) }
  const shown = shownSlots(next)
  leaveCells(allCells().filter(({ slot }) => !shown.includes(slot)), () => {
    onApply?.()
    grid.setState(next)
  })
}

/** Empties all slots, because the source is being left. */
export function emptyGrid(): void {
  fillSlots([])
  waiting.clear()
  const { layoutPreset, slotOrder, activeSlot } = grid.getInitialState()
  grid.setState({ layoutPreset, slotOrder, activeSlot })
}

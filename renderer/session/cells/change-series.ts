/** Puts a series into a cell, whether the user has chosen it in the study list, dropped it or gone to another phase. */
import { parentSeriesUid } from '#shared/studies/series-queries.ts'
import { bumpOpticalReadToken, cellView, type ImageId } from '../../imaging/index.ts'
import { leaveCells } from '../../leaving/index.ts'
import { idsOf, imageAtPlaceOf, linkedViews, shownSlots, stackFramesOf, type Cell } from '../../viewer/index.ts'
import { findSeries } from '../source/find-series.ts'
import { scanSession } from '../source/scan-session.ts'
import { keepMatch } from './cell-moves.ts'
import { fillSlots, grid, setActiveSlot, type SlotStart } from './grid.ts'

const cellIn = (slot: number) => grid.getState().cells[slot] ?? null

/**
 * The slot in which a series is to be shown that was chosen for this one. If a single cell hides another one that has the series, that
 * one comes into sight as the user has left it. Or a larger layout would show the series twice, and no longer what was here.
 */
function slotFor(slot: number, seriesUID: string): number {
  const { cells, ...layout } = grid.getState()
  if (shownSlots(layout).length > 1 || cells[slot]?.seriesUID === seriesUID) return slot
  const hidden = cells.findIndex((cell) => cell?.seriesUID === seriesUID)
  return hidden < 0 ? slot : hidden
}

/** The series begins with the named image, or else with its first. `then` is called with the new cell, unless the user keeps the old. */
export function changeSlotSeries(slot: number, seriesUID: string, imageId?: ImageId, then?: (cell: Cell) => void): void {
  const before = cellIn(slot)
  const change = () => {
    const target = slotFor(slot, seriesUID)
    if (target !== slot) setActiveSlot(target)
    const cell = putSeries(target, seriesUID, imageId)
    // It may begin with the plane of a phase, or with its own from a hidden cell. The wanted image is only seen among the acquired ones.
    if (imageId) cell?.state.setState({ planeChoice: null })
    if (cell) then?.(cell)
  }
  leaveCells(before && before.seriesUID !== seriesUID ? [before] : [], change)
}

type Slots = { readonly slot: number; readonly series: readonly (string | null)[] }

/**
 * Answers what all slots show once the user has chosen a series for one of them, and in which slot it then is. A larger layout shows the
 * hidden cells again. After a change to another patient, only those stay whose patient is still on screen: the others would come back
 * beside somebody else's images. If none is left, he begins in the first slot, so that larger layouts show what was chosen first.
 */
export function slotsAfterChoice({ slot, series }: Slots, chosen: string, shown: readonly number[], patientOf: (uid: string | null) => unknown): Slots {
  const before = series[slot] ?? null
  const isNextPhase = before !== null && parentSeriesUid(before) === parentSeriesUid(chosen)
  // If a hidden cell has the series, both change places, or a larger layout would show one twice and the other no longer. Phases follow each other.
  const hidden = isNextPhase ? -1 : series.findIndex((uid, at) => uid === chosen && !shown.includes(at))
  const next = series.map((uid, at) => (at === hidden ? before : uid)).with(slot, chosen)
  if (patientOf(before) === patientOf(chosen)) return { slot, series: next }
  const patients = new Set(shown.map((each) => patientOf(next[each] ?? null)))
  const kept = next.map((uid, at) => (shown.includes(at) || patients.has(patientOf(uid)) ? uid : null))
  const isAlone = shown.length === 1 && kept.every((uid, at) => uid === null || at === slot)
  return isAlone ? { slot: 0, series: kept.map((_, at) => (at === 0 ? chosen : null)) } : { slot, series: kept }
}

/** The image of another phase at the place of the cell, or at the nearest that it has. Another series has none. */
function imageInPhase({ seriesUID, viewportId, listed, state }: Cell, next: string): ImageId | undefined {
  if (parentSeriesUid(seriesUID) !== parentSeriesUid(next)) return undefined
  // The image to which the user has scrolled may still be loading. A phase that cannot be shown still knows which image it was to show.
  const imageId = cellView(viewportId)?.aimedImageId() ?? state.getState().imageId
  const shown = stackFramesOf(listed.getState().series.instances).find((frame) => frame.imageId === imageId)
  const row = findSeries(scanSession.getState().index, next)
  return shown && row && imageAtPlaceOf(stackFramesOf(row.series.instances), shown)
}

/** Like `changeSlotSeries`, but does not ask about measurements that are not saved. */
export function putSeries(slot: number, seriesUID: string, wanted?: ImageId): Cell | null {
  const cell = cellIn(slot)
  const samePlace = cell ? imageInPhase(cell, seriesUID) : undefined
  const imageId = wanted ?? samePlace
  const isShown = cell?.seriesUID === seriesUID
  if (scanSession.getState().scanSource === 'cd') {
    // A drive reads one file at a time, so requests for the old series would hold up the new one.
    if (!isShown) bumpOpticalReadToken()
    const images = idsOf(stackFramesOf(findSeries(scanSession.getState().index, seriesUID)?.series.instances ?? []))
    void vexa.setCdFocus(seriesUID, Math.max(0, images.indexOf(imageId ?? '')))
  }
  if (isShown) cell.tryAgain()
  const state = grid.getState()
  const patientOf = (uid: string | null) => findSeries(scanSession.getState().index, uid)?.patient.patientKey
  const before = { slot, series: state.cells.map((cell) => cell?.seriesUID ?? null) }
  const shown = shownSlots(state)
  const after = slotsAfterChoice(before, seriesUID, shown, patientOf)
  const starts = after.series.map((uid, at): SlotStart => {
    if (uid === before.series[at]) return {}
    // A series that changes places takes its look and its lesions along, but comes to the level of the cells that it is linked with.
    const from = state.cells.find((other) => other && other.seriesUID === uid && after.series[other.slot] !== uid) ?? undefined
    const left = linkedViews.getState().linkedScroll && shown.includes(at) ? undefined : from?.state.getState().imageId
    return { from, imageId: at === after.slot && imageId ? imageId : left }
  })
  const { slotOrder, activeSlot } = grid.getInitialState()
  fillSlots(after.series, starts, after.slot === slot ? undefined : { slotOrder, activeSlot })
  // What the user has matched with a series that only changes places stays matched.
  for (const [at, { from, imageId: begunWith }] of starts.entries()) {
    const next = cellIn(at)
    if (next && from && begunWith === from.state.getState().imageId) keepMatch(from, next)
  }
  const next = cellIn(after.slot)
  // And what he has matched with one phase is matched with all of them.
  if (cell && next && samePlace && imageId === samePlace) keepMatch(cell, next)
  return next
}

/** Shows the series that was chosen in the study list in the active cell. */
export function selectSeries(seriesUID: string): void {
  changeSlotSeries(grid.getState().activeSlot, seriesUID)
}

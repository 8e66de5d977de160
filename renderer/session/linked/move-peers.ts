/** Moves the other cells when the user scrolls or picks a point in one cell. */
import { remember } from '#shared/remember.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { reportUsage } from '../../analytics/index.ts'
import { cellView } from '../../imaging/index.ts'
import { debugLog, endAll } from '../../ui/index.ts'
import { followedBy, linkedViews, NOTHING_LINKED, withLink, type Cell, type LinkName, type PatientPoint } from '../../viewer/index.ts'
import { followCells } from '../cells/follow-cells.ts'
import { activeCell, grid, visibleCells } from '../cells/grid.ts'
import { scanSession } from '../source/scan-session.ts'
import { withPlacedFrames } from './placed-frames.ts'
import { sliceBeside, sliceThrough } from './peer-slices.ts'

/** Tells the moves that the user makes in a cell from those that were made for him. Slices count from 0. */
type Moves = {
  /** The slice that the cell showed last. Absent at first, since the slice with which a series begins is no move. */
  seen?: number
  /** The slice to which another cell has sent this one. When it appears there, however late, that is no move of the user. */
  sentTo?: number
  /** How many such moves are still under way. The cell may show other slices until they end. */
  underWay: number
}

/** The moves of a cell that are under way. The record lives as long as its cell. */
const movesOf = remember((_cell: Cell): Moves => ({ underWay: 0 }))

const seriesIn = ({ listed }: Cell): IndexSeries => withPlacedFrames(listed.getState().series)

async function moveCell(cell: Cell, slice: number): Promise<void> {
  if (cell.loader.state.getState().phase !== 'ready') return
  debugLog(linkedViews.getState().cursor ? '3d-cursor' : 'linked-scroll', 'peer jump', { slot: cell.slot, slice })
  const moves = movesOf(cell)
  moves.sentTo = slice
  if (cell.reformat.state.getState().plane !== null) return
  moves.underWay += 1
  try {
    await cell.loader.showSlice(slice)
  } finally {
    moves.underWay -= 1
  }
}

/**
 * Sends the other cells to the slices that `sliceOf` finds. They need not arrive before the next move, which replaces the
 * one that is under way.
 */
function movePeers(cell: Cell, sliceOf: (source: IndexSeries, peer: IndexSeries) => number | undefined): void {
  const source = seriesIn(cell)
  if (source.kind) return
  for (const peer of visibleCells()) {
    const series = peer === cell ? undefined : seriesIn(peer)
    const slice = series && !series.kind ? sliceOf(source, series) : undefined
    if (slice !== undefined) void moveCell(peer, slice)
  }
}

const movePeersToPoint = (cell: Cell, { position }: PatientPoint) =>
  movePeers(cell, (source, peer) => sliceThrough(source, position, peer))

/** Call when the state of a cell has changed. If the user has gone to another slice, the other cells follow. */
function noteSlice(cell: Cell): void {
  const { sliceIndex, sliceTotal } = cell.state.getState()
  const { activeSlot, isExporting } = grid.getState()
  // While cine plays the other cells stay, and then they follow to the slice at which it stops.
  if (sliceIndex === 0 || sliceTotal === 0 || isExporting || cell.cine.state.getState().playing) return
  const moves = movesOf(cell)
  const [slice, before] = [sliceIndex - 1, moves.seen]
  moves.seen = slice
  if (before === undefined || before === slice || moves.underWay > 0 || moves.sentTo === slice) return
  moves.sentTo = undefined
  const views = linkedViews.getState()
  const followed = followedBy(views, cell.slot === activeSlot)
  if (followed === 'slice') movePeers(cell, (source, peer) => sliceBeside(source, slice, peer))
  else if (followed === 'point') movePeersToPoint(cell, views.point!)
}

function middleOf({ viewportId }: Cell): PatientPoint | undefined {
  const view = cellView(viewportId)
  const position = view?.patientPointInMiddle()
  return position && { position, frameOfReference: view?.frameOfReference() }
}

const CATEGORIES = { linkedScroll: 'linked-scroll', referenceLines: 'ref-lines', cursor: '3d-cursor' } as const
const FEATURES = { linkedScroll: 'linked_scroll', referenceLines: 'reference_lines', cursor: 'linked_3d_cursor' } as const

export function setLink(name: LinkName, isOn: boolean): void {
  debugLog(CATEGORIES[name], isOn ? 'on' : 'off')
  linkedViews.setState(withLink(linkedViews.getState(), name, isOn), true)
  if (!isOn) return
  reportUsage({ type: 'featureUsed', feature: FEATURES[name] })
  const cell = activeCell(grid.getState())
  const point = name === 'cursor' && cell ? middleOf(cell) : undefined
  if (point) linkedViews.setState({ point })
}

/** Makes cells follow each other as the user has chosen. Answers the function that ends it. */
export function followLinkedViews(): () => void {
  const unlink = () => linkedViews.setState(NOTHING_LINKED, true)
  return endAll([
    followCells((cell) => cell.state.subscribe(() => noteSlice(cell))),
    linkedViews.subscribe(({ point }, before) => {
      // Points are only picked in the active cell.
      const cell = activeCell(grid.getState())
      if (point && point !== before.point && cell) movePeersToPoint(cell, point)
    }),
    grid.subscribe((now, before) => now.layoutPreset !== before.layoutPreset && unlink()),
    scanSession.subscribe((now, before) => now.epoch !== before.epoch && unlink()),
  ])
}

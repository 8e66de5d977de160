/** What happens in one cell, and what the others do then. */
import { remember } from '#shared/remember.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { reportUsage } from '../../analytics/index.ts'
import { cellView, frameOfReferenceOf } from '../../imaging/index.ts'
import { debugLog, endAll } from '../../ui/index.ts'
import { followedBy, linkedViews, NOTHING_LINKED, withLink, type Cell, type LinkName, type PatientPoint } from '../../viewer/index.ts'
import { followCells } from '../cells/follow-cells.ts'
import { activeCell, grid, visibleCells } from '../cells/grid.ts'
import { scanSession } from '../source/scan-session.ts'
import { withPlacedFrames } from './placed-frames.ts'
import { sliceBeside, sliceThrough } from './peer-slices.ts'

/** 0-based slices of one cell. */
type Moves = {
  /** Where it was last seen. The first slice that a series shows is no move. */
  seen?: number
  /** Where it was last sent: that it gets there is no move of the user's, however late the image comes. */
  sentTo?: number
  /** How many moves are on their way, which may pass other slices. */
  underWay: number
}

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

/** A later move overtakes an earlier one, so that the cells end where the last one sends them. */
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

/** The cell's state has changed, maybe because the user has come to another slice. */
function noteSlice(cell: Cell): void {
  const { sliceIndex, sliceTotal } = cell.state.getState()
  const { activeSlot, isExporting } = grid.getState()
  // The others hear of the slice that cine stops at.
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
  return position && { position, frameOfReference: frameOfReferenceOf(view?.imageId() ?? '') }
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

/** Answers the function that ends it. */
export function followLinkedViews(): () => void {
  const unlink = () => linkedViews.setState(NOTHING_LINKED, true)
  return endAll([
    followCells((cell) => cell.state.subscribe(() => noteSlice(cell))),
    linkedViews.subscribe(({ point }, before) => {
      // It was picked in the active cell.
      const cell = activeCell(grid.getState())
      if (point && point !== before.point && cell) movePeersToPoint(cell, point)
    }),
    grid.subscribe((now, before) => now.layoutPreset !== before.layoutPreset && unlink()),
    scanSession.subscribe((now, before) => now.epoch !== before.epoch && unlink()),
  ])
}

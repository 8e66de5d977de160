/** Makes the cells in view go together as the user has chosen. */
import { reportUsage } from '../../analytics/index.ts'
import { cellView } from '../../imaging/index.ts'
import { debugLog, endAll } from '../../ui/index.ts'
import { followedBy, isSamePicture, linkedViews, NOTHING_LINKED, withLink, type Cell, type LinkName, type PatientPoint, type Place } from '../../viewer/index.ts'
import { moveCell, movesOf, seenIn, standOf } from '../cells/cell-moves.ts'
import { followCells } from '../cells/follow-cells.ts'
import { activeCell, grid } from '../cells/grid.ts'
import { scanSession } from '../source/scan-session.ts'
import { linkedRulers, movePeersBeside, movePeersToPoint, noteLinked, noteScroll, noteUnlinked, noteUnlinkedByHand, placeAmongPeers } from './move-peers.ts'

/** Call when the user has gone to another slice. The other cells follow if they are linked. */
export function noteMove(cell: Cell): void {
  const views = linkedViews.getState()
  const followed = followedBy(views, cell.slot === grid.getState().activeSlot)
  if (followed === 'slice') return movePeersBeside(cell)
  noteScroll(cell)
  if (followed === 'point') movePeersToPoint(cell, views.point!)
}

/** Where a cell goes that has begun to show a series or a plane: to the marked point, or with its images to the level of the others. */
function placeAmongOthers(cell: Cell, showsImages: boolean): Place | undefined {
  const views = linkedViews.getState()
  if (views.cursor && views.point) return { point: views.point }
  return showsImages && followedBy(views, true) === 'slice' ? placeAmongPeers(cell) : undefined
}

/** Call when the state of a cell has changed. */
function noteSlice(cell: Cell): void {
  const shown = seenIn(cell)
  // While cine plays the other cells stay, and then they follow to the slice at which it stops.
  if (!shown || grid.getState().isExporting || cell.cine.state.getState().playing) return
  const moves = movesOf(cell)
  const isOther = moves.seen?.surface !== shown.surface
  if (moves.underWay > 0 || (!isOther && isSamePicture(moves.seen?.picture, shown.picture))) return
  moves.seen = shown
  const { isTouched, wish } = cell.loader.state.getState()
  // A cell that goes on to its first slice by itself leads nobody there.
  if (!isOther && isTouched) return noteMove(cell)
  moves.stand = standOf(cell)
  const isLedToImage = 'imageId' in shown.picture && wish !== undefined
  const place = isOther && !isLedToImage ? placeAmongOthers(cell, shown.surface === 'acquired') : undefined
  // This may be said in the middle of opening the series, which would still go to its first image after the move.
  if (place) queueMicrotask(() => void moveCell(cell, place))
}

function middleOf({ viewportId }: Cell): PatientPoint | undefined {
  const view = cellView(viewportId)
  const position = view?.patientPointInMiddle()
  return position && { position, ...view?.space() }
}

const CATEGORIES = { linkedScroll: 'linked-scroll', referenceLines: 'ref-lines', cursor: '3d-cursor' } as const
const FEATURES = { linkedScroll: 'linked_scroll', referenceLines: 'reference_lines', cursor: 'linked_3d_cursor' } as const

export function setLink(name: LinkName, isOn: boolean): void {
  debugLog(CATEGORIES[name], isOn ? 'on' : 'off')
  linkedViews.setState(withLink(linkedViews.getState(), name, isOn), true)
  if (name === 'linkedScroll' && !isOn) noteUnlinkedByHand()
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
    linkedViews.subscribe(({ linkedScroll, point }, before) => {
      if (linkedScroll && !before.linkedScroll) noteLinked()
      if (!linkedScroll && before.linkedScroll) noteUnlinked(before.beforeCursor?.linkedScroll === false)
      // Points are only picked in the active cell.
      const cell = activeCell(grid.getState())
      if (point && point !== before.point && cell) movePeersToPoint(cell, point)
    }),
    grid.subscribe((now, before) => now.layoutPreset !== before.layoutPreset && unlink()),
    scanSession.subscribe((now, before) => {
      if (now.epoch === before.epoch) return
      unlink()
      linkedRulers.setState({ rulers: [] })
    }),
  ])
}

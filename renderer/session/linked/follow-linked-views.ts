/** Makes the cells in view go together as the user has chosen. */
import { reportUsage } from '../../analytics/index.ts'
import { cellView } from '../../imaging/index.ts'
import { debugLog, endAll } from '../../ui/index.ts'
import {
  followedBy, isSamePicture, levelOf, linkedViews, NOTHING_LINKED, standAlone, withLink, type Cell, type LinkName, type PatientPoint, type Place,
} from '../../viewer/index.ts'
import { moveCell, movesOf, noteSeen, seenIn, standOf } from '../cells/cell-moves.ts'
import { followCells } from '../cells/follow-cells.ts'
import { activeCell, grid } from '../cells/grid.ts'
import { scanSession } from '../source/scan-session.ts'
import { forgetReplaced, movePeersBeside, movePeersToPoint, noteReplaced, standsBeside } from './move-peers.ts'

let lastMove = 0

/** Call when the user has gone to another slice. The other cells follow if they are linked. */
function noteMove(cell: Cell): void {
  const views = linkedViews.getState()
  const stand = standOf(cell, ++lastMove)
  const followed = followedBy(views, cell.slot === grid.getState().activeSlot)
  if (followed === 'slice') movePeersBeside(cell, stand)
  else if (followed === 'point') movePeersToPoint(cell, views.point!)
  movesOf(cell).stand = followed ? stand : standAlone(stand, standsBeside(cell), cell.holds)
}

/** Where a cell goes that has begun to show a series or a plane: to the marked point, or with a new series to the level of its examination. */
function placeAmongOthers(cell: Cell, isNew: boolean): Place | undefined {
  const views = linkedViews.getState()
  if (views.cursor && views.point) return { point: views.point }
  const { plane } = movesOf(cell).stand
  const level = isNew && plane && followedBy(views, true) === 'slice' ? levelOf(standsBeside(cell), plane) : undefined
  return level && { beside: level.plane }
}

/** Call when the state of a cell has changed. */
function noteSlice(cell: Cell): void {
  const shown = seenIn(cell)
  // While cine plays the other cells stay, and then they follow to the slice at which it stops.
  if (!shown || grid.getState().isExporting || cell.cine.state.getState().playing) return
  const moves = movesOf(cell)
  const { seen, underWay } = moves
  const isOther = seen?.surface !== shown.surface
  if (underWay > 0 || (!isOther && isSamePicture(seen?.picture, shown.picture))) return
  noteSeen(moves, shown)
  const { isTouched, wish } = cell.loader.state.getState()
  // A cell that goes on to its first slice by itself leads nobody there.
  if (!isOther && isTouched) return noteMove(cell)
  // The next phase of a series stands where the one before it stood.
  if (seen || !moves.stand.plane) {
    const { covered } = moves
    moves.stand = shown.surface === 'acquired' && covered?.plane && cell.holds(covered.plane) ? covered : standOf(cell, moves.stand.move)
  }
  const isLedToImage = 'imageId' in shown.picture && wish !== undefined
  const place = isOther && !isLedToImage ? placeAmongOthers(cell, !seen) : undefined
  // This may be said in the middle of opening the series, which would still go to its first image after the move.
  if (place) queueMicrotask(() => void moveCell(cell, place))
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
    followCells((cell) => endAll([cell.state.subscribe(() => noteSlice(cell)), () => noteReplaced(cell)])),
    linkedViews.subscribe(({ linkedScroll, point }, before) => {
      if (!linkedScroll) forgetReplaced()
      // Points are only picked in the active cell.
      const cell = activeCell(grid.getState())
      if (point && point !== before.point && cell) movePeersToPoint(cell, point)
    }),
    grid.subscribe((now, before) => now.layoutPreset !== before.layoutPreset && unlink()),
    scanSession.subscribe((now, before) => now.epoch !== before.epoch && unlink()),
  ])
}

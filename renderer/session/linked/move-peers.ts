/** Moves the other cells when the user scrolls or picks a point in one cell. */
import { remember } from '#shared/remember.ts'
import { reportUsage } from '../../analytics/index.ts'
import { cellView } from '../../imaging/index.ts'
import { debugLog, endAll } from '../../ui/index.ts'
import {
  followedBy, isSamePicture, linkedViews, momentOf, nextStand, NOTHING_LINKED, withLink, type Cell, type LinkName, type PatientPoint, type Picture, type Place,
  type Stand,
} from '../../viewer/index.ts'
import { followCells } from '../cells/follow-cells.ts'
import { activeCell, grid, visibleCells } from '../cells/grid.ts'
import { scanSession } from '../source/scan-session.ts'
import { hasImagesLike, tierOf } from './series-relations.ts'

/** `surface` tells the acquired images and each rebuilt plane apart. The same slice lies elsewhere on another one. */
type Seen = { readonly picture: Picture; readonly surface: string }

function seenIn({ picture, reformat }: Cell): Seen | undefined {
  const shown = picture()
  const { plane, volume } = reformat.state.getState()
  return shown && { picture: shown, surface: plane ? `${plane} ${volume?.tiltCorrection.applied}` : 'acquired' }
}

function standOf({ viewportId, loader }: Cell): Stand {
  const view = cellView(viewportId)
  const [plane, middle] = [view?.plane(), view?.patientPointInMiddle()]
  return {
    plane: plane && middle && { ipp: middle, normal: plane.normal, frameOfReference: view?.frameOfReference() },
    slice: view?.isRebuilt === false ? view.slice().shown : undefined,
    // To look for films takes a while in a long series, which must not hold up whoever scrolls that alone.
    moment: linkedViews.getState().linkedScroll ? momentOf(loader.state.getState().frames, view?.imageId()) : undefined,
  }
}

/** Tells the moves that the user makes in a cell from those that were made for him. */
type Moves = {
  /** What the cell showed last. Absent at first, since the picture with which a series begins is no move. */
  seen?: Seen
  /** Where the cell stood then, or to where it has been led since. */
  stand: Stand
  /** The move of the user that last brought the cell to where it is. Cells that went together share it. 0 if there was none. */
  turn: number
  /** How many moves that were made for the user are still under way. The cell may show other slices until they end. */
  underWay: number
}

/** The moves of a cell that are under way. The record lives as long as its cell. */
const movesOf = remember((_cell: Cell): Moves => ({ stand: {}, turn: 0, underWay: 0 }))
let turns = 0

const showsImages = ({ listed }: Cell): boolean => !listed.getState().series.kind

async function moveCell(cell: Cell, place: Place, stand?: Stand): Promise<void> {
  const moves = movesOf(cell)
  moves.underWay += 1
  if (stand) [moves.stand, moves.turn] = [stand, turns]
  try {
    await cell.goTo(place)
  } finally {
    moves.underWay -= 1
    moves.seen = seenIn(cell) ?? moves.seen
    if (!stand || moves.stand === stand) moves.stand = { ...standOf(cell), ...stand }
  }
}

/** How a cell is led to the place, for the log. */
function modeOf(peer: Cell, place: Place): string {
  if ('beside' in place) return 'anatomical'
  if ('point' in place) return peer.reformat.state.getState().plane ? 'viewport-imagePlane' : 'index-ipp'
  return 'slice-index-fallback'
}

/** The cell that was moved last among those that can be compared with this one. Its place is that of their examination. */
function lastMoved(cell: Cell): Cell {
  const { plane } = movesOf(cell).stand
  const [last = cell] = visibleCells()
    .filter((other) => plane && movesOf(other).stand.plane && hasImagesLike(other, plane.normal) && tierOf(cell, other) === 'same_for')
    .toSorted((a, b) => movesOf(b).turn - movesOf(a).turn)
  return last
}

/**
 * Where a cell stands once it has joined its examination. A thin slice that the user has found within the thick one beside it is at that
 * level already.
 */
function standAmongOthers(cell: Cell): Stand {
  const { stand, turn } = movesOf(cell)
  const last = lastMoved(cell)
  const { plane } = movesOf(last).stand
  if (!stand.plane || !plane || (turn > 0 && last.isBeside(stand.plane))) return stand
  return { ...stand, plane: { ...stand.plane, ipp: plane.ipp } }
}

/** Leads the other cells. They need not arrive before the next move, which replaces the one that is under way. */
function movePeers(cell: Cell, aimFor: (peer: Cell) => { readonly place: Place; readonly stand?: Stand } | undefined): void {
  if (!showsImages(cell)) return
  // Where one goes depends on where the others stand, so nobody moves before all know.
  const aims = visibleCells().map((peer) => ({ peer, aim: peer !== cell && showsImages(peer) ? aimFor(peer) : undefined }))
  for (const { peer, aim } of aims) {
    if (!aim) continue
    const category = linkedViews.getState().cursor ? '3d-cursor' : 'linked-scroll'
    debugLog(category, 'peer jump', { slot: peer.slot, mode: modeOf(peer, aim.place), tier: tierOf(cell, peer) })
    void moveCell(peer, aim.place, aim.stand)
  }
}

const movePeersToPoint = (cell: Cell, point: PatientPoint) => movePeers(cell, () => ({ place: { point } }))

/**
 * Leads the other cells to where the user goes in this one. Its own examination comes to that level. Another one goes the same way, counted
 * from where the two match: at what went together last, or else at what was moved last in each of them.
 */
function movePeersBeside(cell: Cell, to: Stand): void {
  const { stand: alone, turn } = movesOf(cell)
  const joined = standAmongOthers(cell)
  movePeers(cell, (peer) => {
    const own = standAmongOthers(peer)
    const from = turn > 0 && movesOf(lastMoved(peer)).turn === turn ? alone : joined
    const stand = nextStand(own, to.plane !== undefined && hasImagesLike(peer, to.plane.normal), from, to)
    if (stand === own) {
      // The acquired images behind a rebuilt plane follow all the same, and are there when they come back.
      return peer.reformat.state.getState().plane && to.plane ? { place: { beside: to.plane } } : undefined
    }
    const { plane, slice = 1, moment } = stand
    if (plane) return { place: { beside: { ...plane, moment } }, stand }
    const { frames } = peer.loader.state.getState()
    const frame = frames[Math.min(Math.max(slice, 1), frames.length) - 1]
    return frame && { place: { imageId: frame.imageId }, stand }
  })
}

/** Call when the state of a cell has changed. If the user has gone to another slice, the other cells follow. */
function noteSlice(cell: Cell): void {
  const { activeSlot, isExporting } = grid.getState()
  const shown = seenIn(cell)
  // While cine plays the other cells stay, and then they follow to the slice at which it stops.
  if (!shown || isExporting || cell.cine.state.getState().playing) return
  const moves = movesOf(cell)
  const before = moves.seen
  const isOther = before?.surface !== shown.surface
  if (moves.underWay > 0 || (!isOther && isSamePicture(before?.picture, shown.picture))) return
  moves.seen = shown
  const stand = standOf(cell)
  const views = linkedViews.getState()
  // A cell that goes on to its first slice by itself leads nobody there.
  if (!isOther && cell.loader.state.getState().isTouched) {
    turns += 1
    const followed = followedBy(views, cell.slot === activeSlot)
    if (followed === 'slice') movePeersBeside(cell, stand)
    else if (followed === 'point') movePeersToPoint(cell, views.point!)
    moves.turn = turns
  }
  moves.stand = stand
  if (!isOther) return
  // A cell that begins to show a series or a plane shows the point that is marked, unless it was led to an image.
  const isLed = 'imageId' in shown.picture && cell.loader.state.getState().wish !== undefined
  const { cursor, point } = views
  // This may be said in the middle of opening the series, which would still go to its first image after the move.
  if (cursor && point && !isLed) queueMicrotask(() => void moveCell(cell, { point }))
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
  // From now on, cells go together from what the user sees in them.
  for (const cell of visibleCells()) movesOf(cell).stand = standOf(cell)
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

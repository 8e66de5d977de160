/** Leads the other cells when the user scrolls or picks a point in one of them. `linked-ruler.ts` knows what lies beside what. */
import { createStore } from 'zustand/vanilla'
import { firstOfEach } from '#shared/first-of-each.ts'
import { dot, minus } from '#shared/geometry/vectors.ts'
import { parentSeriesUid } from '#shared/studies/series-queries.ts'
import { debugLog } from '../../ui/index.ts'
import {
  ALONE, isMatched, layRulers, linkedViews, nextPlace, placeBeside, rulerFor, scrolled, type Cell, type PatientPoint, type Place, type PlacedPlane, type Ruler, type Unlinked,
} from '../../viewer/index.ts'
import { moveCell, movesOf, spaceOf, standOf } from '../cells/cell-moves.ts'
import { visibleCells } from '../cells/grid.ts'
import { canScrollLike, eligibilityIn, hasImagesLike } from './series-relations.ts'

let lastScroll = ALONE
let unlinked: Unlinked = { scroll: 0, isByHand: false }
/** What lies beside what since the user has last linked the cells. There is one ruler for each side from which images are seen. */
export const linkedRulers = createStore((): { readonly rulers: readonly Ruler[] } => ({ rulers: [] }))
const rulerBeside = (plane: PlacedPlane) => rulerFor(linkedRulers.getState().rulers, plane)

const showsImages = ({ listed }: Cell): boolean => !listed.getState().series.kind
const peersOf = (cell: Cell): readonly Cell[] => visibleCells().filter((peer) => peer !== cell && showsImages(peer))

/** How a cell is led to the place, for the log. */
function modeOf(peer: Cell, place: Place): string {
  if ('beside' in place) return 'anatomical'
  if ('point' in place) return peer.reformat.state.getState().plane ? 'viewport-imagePlane' : 'index-ipp'
  return 'slice-index-fallback'
}

/** The cell need not arrive before the next move, which replaces the one that is under way. */
function movePeer(peer: Cell, cell: Cell, place: Place, slice?: number): void {
  const category = linkedViews.getState().cursor ? '3d-cursor' : 'linked-scroll'
  debugLog(category, 'peer jump', { slot: peer.slot, mode: modeOf(peer, place), tier: eligibilityIn(cell, peer).tier })
  movesOf(peer).arrival = { scroll: lastScroll, ...('beside' in place && { ledTo: place.beside }) }
  void moveCell(peer, place, slice)
}

/** Where a level lies beside this plane, if the user has matched the examinations of the two. */
function matchedBeside(level: PlacedPlane, plane: PlacedPlane): PlacedPlane | undefined {
  const ruler = rulerBeside(plane)
  return ruler && isMatched(ruler.matches, [level.frameOfReference, plane.frameOfReference]) ? placeBeside({ ...ruler, level }, plane) : undefined
}

/** In a matched examination nobody knows where the point itself lies, but its level. */
function placeOfPoint(cell: Cell, peer: Cell, point: PatientPoint): Place | undefined {
  if (eligibilityIn(cell, peer).ok) return { point }
  const { plane } = movesOf(peer).stand
  const beside = plane && linkedViews.getState().linkedScroll ? matchedBeside({ ...plane, frameOfReference: spaceOf(cell), ipp: point.position }, plane) : undefined
  return beside && { beside }
}

export function movePeersToPoint(cell: Cell, point: PatientPoint): void {
  if (!showsImages(cell)) return
  for (const peer of peersOf(cell)) {
    const place = placeOfPoint(cell, peer, point)
    if (place) movePeer(peer, cell, place)
  }
  // Examinations that the user has not matched go on from where they stand now.
  linkedRulers.setState(({ rulers }) => ({ rulers: rulers.filter(({ matches }) => matches.length > 0) }))
}

/** Notes that the user has scrolled the cell to what it shows now. */
export function noteScroll(cell: Cell): void {
  const moves = movesOf(cell)
  moves.stand = standOf(cell)
  moves.arrival = { scroll: visibleCells().length > 1 ? ++lastScroll : ALONE }
}

/** Leads the other cells to what lies beside this one, which the user has scrolled. */
export function movePeersBeside(cell: Cell): void {
  const from = movesOf(cell).stand
  noteScroll(cell)
  const to = movesOf(cell).stand
  if (!showsImages(cell)) return
  const peers = peersOf(cell)
  const { plane } = to
  const planes = peers.flatMap((peer) => movesOf(peer).stand.plane ?? [])
  if (plane) linkedRulers.setState(({ rulers }) => ({ rulers: scrolled(rulers, from.plane ?? plane, plane, planes) }))
  for (const peer of peers) {
    const own = movesOf(peer).stand
    if (own.plane && plane) {
      const beside = nextPlace(hasImagesLike(peer, plane.normal) ? rulerBeside(plane) : undefined, own.plane, plane.moment)
      if (beside) movePeer(peer, cell, { beside })
      continue
    }
    // Series that do not say where they lie go on by as many slices.
    const slice = (own.slice ?? NaN) + (to.slice ?? NaN) - (from.slice ?? NaN)
    const { frames } = peer.loader.state.getState()
    const frame = frames[Math.min(Math.max(slice, 1), frames.length) - 1]
    if (frame && slice !== own.slice) movePeer(peer, cell, { imageId: frame.imageId }, slice)
  }
}

/** Where a cell goes that joins the others, as if it had gone with them. Undefined if that is not known. */
export function placeAmongPeers(cell: Cell): Place | undefined {
  const moves = movesOf(cell)
  const { plane } = moves.stand
  const ruler = plane && rulerBeside(plane)
  const beside = ruler && placeBeside(ruler, plane)
  if (beside) moves.arrival = { scroll: lastScroll, ledTo: beside }
  return beside && { beside }
}

/** The place past the end of its series to which the cell was led, if it was. */
function placePastEnd(cell: Cell): PlacedPlane | undefined {
  const { ledTo } = movesOf(cell).arrival
  return ledTo && !cell.holds(ledTo) ? ledTo : undefined
}

/** Nobody puts a level right by less. */
const STILL_MM = 10

/**
 * The level at which a cell counts that shows this plane. If it was led past the end of its series, and would still be there beside the others,
 * it has only stayed behind. Otherwise the user has matched what he sees.
 */
function levelOf(cell: Cell, seen: PlacedPlane, others: readonly PlacedPlane[]): PlacedPlane {
  const ledTo = placePastEnd(cell)
  if (!ledTo) return seen
  const wayTo = ({ ipp }: PlacedPlane) => dot(minus(ipp, seen.ipp), seen.normal)
  // The examination that has hardly moved since tells the level, or else the one that was moved first. The last one may have stood wrong until now.
  const places = others.flatMap((other) => matchedBeside(other, seen) ?? [])
  const beside = places.find((place) => Math.abs(wayTo(place) - wayTo(ledTo)) < STILL_MM) ?? places[0]
  return beside && !cell.holds(beside) && wayTo(beside) * wayTo(ledTo) > 0 ? beside : seen
}

/** Call when the user links the cells. What he has brought to one level by then stays there, until he unlinks them and scrolls one alone. */
export function noteLinked(): void {
  const cells = visibleCells().filter(showsImages)
  const lastFirst = cells.filter((cell) => !placePastEnd(cell)).toSorted((a, b) => movesOf(b).arrival.scroll - movesOf(a).arrival.scroll)
  // An examination stands where its series stands that was scrolled last.
  const others = firstOfEach(lastFirst, spaceOf).toReversed().flatMap((cell) => standOf(cell).plane ?? [])
  const stands = cells.flatMap((cell) => {
    const moves = movesOf(cell)
    const { plane: seen } = standOf(cell)
    // Only linked films know their moment.
    if (seen) moves.stand = { ...moves.stand, plane: seen }
    const plane = seen && levelOf(cell, seen, others)
    const { seriesInstanceUID, modality } = cell.listed.getState().series
    // What the user has matched with one phase is matched with all of them.
    return plane ? [{ plane, seriesUID: parentSeriesUid(seriesInstanceUID), modality, ...moves.arrival, holds: cell.holds }] : []
  })
  linkedRulers.setState(({ rulers }) => ({ rulers: layRulers(stands, rulers, unlinked) }))
}

/** Whether examinations in view go together that the user has not brought to one level yet. */
export const areUnmatched = (): boolean => linkedRulers.getState().rulers.some((ruler) => {
  const spaces = new Set(visibleCells().filter((cell) => showsImages(cell) && canScrollLike(cell, ruler.direction)).map(spaceOf))
  return spaces.size > 1 && !isMatched(ruler.matches, [...spaces])
})

/** If only the 3D cursor had linked them, it still counts how that was before. */
export function noteUnlinked(isOfCursor: boolean): void {
  unlinked = { scroll: lastScroll, isByHand: isOfCursor && unlinked.isByHand }
}

/** Call when the user has unlinked the cells by their button, and not by a change of layout or with the 3D cursor. */
export function noteUnlinkedByHand(): void {
  unlinked = { scroll: lastScroll, isByHand: true }
}

/** Leads the other cells when the user scrolls or picks a point in one of them. `linked-stand.ts` decides where they go. */
import { liesAlike } from '#shared/geometry/planes.ts'
import { debugLog } from '../../ui/index.ts'
import { levelOf, linkedViews, nextStand, shownSlots, type Cell, type PatientPoint, type Place, type Stand } from '../../viewer/index.ts'
import { moveCell, movesOf } from '../cells/cell-moves.ts'
import { grid, visibleCells } from '../cells/grid.ts'
import { hasImagesLike, tierOf } from './series-relations.ts'

const showsImages = ({ listed }: Cell): boolean => !listed.getState().series.kind

/** How a cell is led to the place, for the log. */
function modeOf(peer: Cell, place: Place): string {
  if ('beside' in place) return 'anatomical'
  if ('point' in place) return peer.reformat.state.getState().plane ? 'viewport-imagePlane' : 'index-ipp'
  return 'slice-index-fallback'
}

/** Leads the other cells. They need not arrive before the next move, which replaces the one that is under way. */
function movePeers(cell: Cell, aimFor: (peer: Cell) => { readonly place: Place; readonly stand?: Stand } | undefined): void {
  if (!showsImages(cell)) return
  for (const peer of visibleCells()) {
    const aim = peer !== cell && showsImages(peer) ? aimFor(peer) : undefined
    if (!aim) continue
    const category = linkedViews.getState().cursor ? '3d-cursor' : 'linked-scroll'
    debugLog(category, 'peer jump', { slot: peer.slot, mode: modeOf(peer, aim.place), tier: tierOf(cell, peer) })
    void moveCell(peer, aim.place, aim.stand)
  }
}

export const movePeersToPoint = (cell: Cell, point: PatientPoint) => movePeers(cell, () => ({ place: { point } }))

/**
 * Where series stood that have been replaced since the cells were linked, one for each examination and side. They go on with the others,
 * so that the next series of their examination finds its level.
 */
let replaced: readonly Stand[] = []

export function noteReplaced(cell: Cell): void {
  const { stand } = movesOf(cell)
  // A hidden cell has not gone with the others.
  if (!linkedViews.getState().linkedScroll || !stand.plane || !shownSlots(grid.getState()).includes(cell.slot)) return
  const known = levelOf(replaced, stand.plane)
  if (!known || known.move < stand.move) replaced = [...replaced.filter((each) => each !== known), stand]
}

export function forgetReplaced(): void {
  replaced = []
}

/** Where all stand but this cell. */
export function standsBeside(cell?: Cell): readonly Stand[] {
  const moves = visibleCells().filter((other) => other !== cell).map(movesOf)
  return [...moves.flatMap(({ stand, covered }) => (covered ? [stand, covered] : [stand])), ...replaced]
}

/** Leads the other cells to where they stand beside this one, which the user has scrolled. */
export function movePeersBeside(cell: Cell, to: Stand): void {
  const scrolled = { cells: standsBeside(), from: movesOf(cell).stand, to }
  const follow = (stand: Stand) => nextStand(stand, !!stand.plane && !!to.plane && liesAlike(stand.plane.normal, to.plane.normal), scrolled)
  replaced = replaced.map(follow)
  movePeers(cell, (peer) => {
    const moves = movesOf(peer)
    const own = moves.stand
    const stand = nextStand(own, to.plane !== undefined && hasImagesLike(peer, to.plane.normal), scrolled)
    if (stand === own) {
      moves.covered &&= follow(moves.covered)
      return peer.reformat.state.getState().plane && to.plane ? { place: { beside: moves.covered?.plane ?? to.plane } } : undefined
    }
    const { plane, slice = 1, moment } = stand
    if (plane) return { place: { beside: { ...plane, moment } }, stand }
    const { frames } = peer.loader.state.getState()
    const frame = frames[Math.min(Math.max(slice, 1), frames.length) - 1]
    return frame && { place: { imageId: frame.imageId }, stand }
  })
}

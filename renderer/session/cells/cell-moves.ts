/** Knows where each cell stands, and tells the moves of the user from those that were made for him. */
import { remember } from '#shared/remember.ts'
import { cellView } from '../../imaging/index.ts'
import { linkedViews, momentOf, type Cell, type Picture, type Place, type Stand } from '../../viewer/index.ts'

/** `surface` tells the acquired images and each rebuilt plane apart. The same slice lies elsewhere on another one. */
type Seen = { readonly picture: Picture; readonly surface: string }

export function seenIn({ picture, reformat }: Cell): Seen | undefined {
  const shown = picture()
  const { plane, volume } = reformat.state.getState()
  return shown && { picture: shown, surface: plane ? `${plane} ${volume?.tiltCorrection.applied}` : 'acquired' }
}

type Moves = {
  /** What the cell showed last. Absent at first, since the picture with which a series begins is no move. */
  seen?: Seen
  /** Where the cell stood then, or to where it has been led since. */
  stand: Stand
  /** Where the acquired images stand that a rebuilt plane covers. They follow all the same, and are there when they come back. */
  covered?: Stand
  /** How many moves that were made for the user are still under way. The cell may show other slices until they end. */
  underWay: number
}

/** The record lives as long as its cell. */
export const movesOf = remember((_cell: Cell): Moves => ({ stand: { move: 0 }, underWay: 0 }))

/** Where the cell stands by what it shows. */
export function standOf({ viewportId, loader, listed }: Cell, move: number): Stand {
  const view = cellView(viewportId)
  const [plane, middle] = [view?.plane(), view?.patientPointInMiddle()]
  return {
    plane: plane && middle && { ipp: middle, normal: plane.normal, frameOfReference: view?.frameOfReference() },
    slice: view?.isRebuilt === false ? view.slice().shown : undefined,
    // To look for films takes a while in a long series, which must not hold up whoever scrolls that alone.
    moment: linkedViews.getState().linkedScroll ? momentOf(loader.state.getState().frames, view?.imageId()) : undefined,
    move,
    modality: listed.getState().series.modality,
  }
}

/** Call before the cell's stand is set to what it shows now. */
export function noteSeen(moves: Moves, shown: Seen): void {
  if (moves.seen?.surface === 'acquired') moves.covered = shown.surface === 'acquired' ? undefined : moves.stand
  moves.seen = shown
}

/** Leads the cell to a place. With a stand it keeps that, while it shows the nearest slice that it has. */
export async function moveCell(cell: Cell, place: Place, stand?: Stand): Promise<void> {
  const moves = movesOf(cell)
  moves.underWay += 1
  if (stand) moves.stand = stand
  try {
    await cell.goTo(place)
  } finally {
    moves.underWay -= 1
    const shown = seenIn(cell)
    if (shown) noteSeen(moves, shown)
    if (!stand || moves.stand === stand) moves.stand = { ...standOf(cell, moves.stand.move), ...stand }
  }
}

/** Knows where each cell stands, and tells the scrolls of the user from the moves that were made for him. */
import { remember } from '#shared/remember.ts'
import { linkedSpaceOf } from '#shared/studies/space.ts'
import { cellView } from '../../imaging/index.ts'
import { linkedViews, momentOf, type Arrival, type Beside, type Cell, type Picture, type Place } from '../../viewer/index.ts'

/** `surface` tells the acquired images and each rebuilt plane apart. The same slice lies elsewhere on another one. */
type Seen = { readonly picture: Picture; readonly surface: string }

export function seenIn({ picture, reformat }: Cell): Seen | undefined {
  const shown = picture()
  const { plane, volume } = reformat.state.getState()
  return shown && { picture: shown, surface: plane ? `${plane} ${volume?.tiltCorrection.applied}` : 'acquired' }
}

type Stand = {
  /** The plane through the middle of the view. Absent where the file does not say how its image lies in the patient. */
  readonly plane?: Beside
  /** The number of the slice, from 1. A cell that was led past the end of its series is beyond that. Rebuilt planes have none. */
  readonly slice?: number
}

type Moves = {
  /** What the cell showed last. Absent at first, since the picture with which a series begins is no scroll. */
  seen?: Seen
  stand: Stand
  arrival: Arrival
  /** How many moves that were made for the user are still under way. The cell may show other slices until they end. */
  underWay: number
}

/** The record lives as long as its cell. */
export const movesOf = remember((_cell: Cell): Moves => ({ stand: {}, arrival: { scroll: 0 }, underWay: 0 }))

/**
 * What the user has matched with one cell stays matched with the next. This one stands where that stood, and goes along with others from there
 * while its images are still being loaded.
 */
export function keepMatch(from: Cell, next: Cell): void {
  const { arrival, stand } = movesOf(from)
  Object.assign(movesOf(next), { stand, arrival: from.slot === next.slot ? arrival : { ...arrival, hasMoved: true } })
}

/** Linked cells belong to one examination if their positions are measured in one space. */
export const spaceOf = ({ listed }: Cell): string => linkedSpaceOf(listed.getState())

/** Where the cell stands by what it shows. */
export function standOf(cell: Cell): Stand {
  const { viewportId, loader } = cell
  const view = cellView(viewportId)
  const [plane, middle] = [view?.plane(), view?.patientPointInMiddle()]
  // To look for films takes a while in a long series, which must not hold up whoever scrolls that alone.
  const moment = linkedViews.getState().linkedScroll ? momentOf(loader.state.getState().frames, view?.imageId()) : undefined
  return {
    plane: plane && middle && { ipp: middle, normal: plane.normal, frameOfReference: spaceOf(cell), moment },
    slice: view?.isRebuilt === false ? view.slice().shown : undefined,
  }
}

/** Leads the cell to a place. A `slice` past the end of its series is kept in mind, so that the way back is as long. */
export async function moveCell(cell: Cell, place: Place, slice?: number): Promise<void> {
  const moves = movesOf(cell)
  moves.underWay += 1
  if (slice !== undefined) moves.stand = { ...moves.stand, slice }
  try {
    await cell.goTo(place)
  } finally {
    moves.underWay -= 1
    moves.seen = seenIn(cell) ?? moves.seen
    moves.stand = { ...standOf(cell), ...(slice !== undefined && { slice: moves.stand.slice }) }
  }
}

import { overlap, type Box } from '#shared/geometry/box.ts'
import { placeNear } from './free-places.ts'

const MARGIN_PX = 4

/** How far the narrow column of buttons reaches into each cell. */
const BUTTONS_PX = 48

/** How far the scroll bar reaches into it from the other side. */
const SCROLL_BAR_PX = 22

/** The area for texts. While the window is made narrow, a cell may be too small for any. */
function roomIn({ clientWidth, clientHeight }: Element, buttonsPx: number): Box {
  const x = buttonsPx + MARGIN_PX
  const [width, height] = [clientWidth - x - MARGIN_PX - SCROLL_BAR_PX, clientHeight - 2 * MARGIN_PX]
  return { x, y: MARGIN_PX, width: Math.max(0, width), height: Math.max(0, height) }
}

/** The areas for texts in a cell, the best one first. */
export const roomsIn = (cell: Element): readonly [Box, Box] => [roomIn(cell, BUTTONS_PX), roomIn(cell, 0)]

/**
 * Where a text is drawn that belongs at this place of a view without buttons. It is moved no further than it takes to read it, and not at
 * all where it is wholly out of sight. Answers undefined where it would be hidden everywhere.
 */
export function keepReadable(place: Box, view: Element, covers: readonly Box[]): Box | undefined {
  const { clientWidth: width, clientHeight: height } = view
  return overlap(place, { x: 0, y: 0, width, height }) ? placeNear(place, roomIn(view, 0), covers) : place
}

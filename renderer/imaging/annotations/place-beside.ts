/** Finds a place for a text that belongs to a shape, so close to it that nobody takes the text for that of another shape. */

/** A rectangle in px of the cell. */
export type Box = { readonly x: number; readonly y: number; readonly width: number; readonly height: number }

const GAP = 8

const within = (value: number, from: number, to: number) => Math.max(from, Math.min(value, to))
const overlap = (a: Box, b: Box) => a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height

/** The place is on the right of the shape or, where the text does not fit there, on the left, below or above. */
export function placeBeside(shape: Box, { width, height }: Pick<Box, 'width' | 'height'>, room: Box, taken: readonly Box[]): Box {
  const [right, bottom] = [room.x + room.width, room.y + room.height]
  const y = within(shape.y + (shape.height - height) / 2, room.y, bottom - height)
  const x = within(shape.x + (shape.width - width) / 2, room.x, right - width)
  const places = [
    { x: shape.x + shape.width + GAP, y },
    { x: shape.x - GAP - width, y },
    { x, y: shape.y + shape.height + GAP },
    { x, y: shape.y - GAP - height },
  ].map((corner): Box => ({ ...corner, width, height }))
  const inside = places.filter((place) => place.x >= room.x && place.y >= room.y && place.x + width <= right && place.y + height <= bottom)
  return inside.find((place) => !taken.some((box) => overlap(place, box))) ?? inside[0] ?? { x, y, width, height }
}

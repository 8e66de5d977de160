/** Makes a table of a colouring, in which the graphics card finds the colour of each value. */
import type { Colouring } from '../messages.ts'

const TABLE_LENGTH = 1024
const DARKEST_SEEN = 0.05

type ColourTable = { readonly from: number; readonly to: number; readonly rgba: Uint8Array }

/**
 * The outermost points only continue a colouring far beyond the values that matter. With them, the entries of the table
 * would lie too far apart.
 */
const inner = <Point>(points: readonly Point[]) => (points.length > 3 ? points.slice(1, -1) : points)

function readOff<Point extends readonly number[]>(points: readonly Point[], value: number, part: number): number {
  const next = points.findIndex(([at]) => at! >= value)
  if (next === 0) return points[0]![part]!
  if (next < 0) return points.at(-1)![part]!
  const [before, after] = [points[next - 1]!, points[next]!]
  return before[part]! + ((after[part]! - before[part]!) * (value - before[0]!)) / (after[0]! - before[0]!)
}

export function colourTable({ opacity, colours }: Colouring): ColourTable {
  const values = [...inner(opacity), ...inner(colours)].map(([value]) => value)
  const [from, to] = [Math.min(...values), Math.max(...values)]
  const rgba = new Uint8Array(TABLE_LENGTH * 4)
  for (let index = 0; index < TABLE_LENGTH; index++) {
    const value = from + ((to - from) * index) / (TABLE_LENGTH - 1)
    for (const part of [1, 2, 3]) rgba[index * 4 + part - 1] = Math.round(readOff(colours, value, part) * 255)
    rgba[index * 4 + 3] = Math.round(readOff(opacity, value, 1) * 255)
  }
  return { from, to, rgba }
}

/** Whether tissue of this value is no blacker than the darkest grey that an eye tells from black. */
export function isVisible({ opacity, colours }: Colouring, value: number): boolean {
  return readOff(opacity, value, 1) > 0 && Math.max(...[1, 2, 3].map((part) => readOff(colours, value, part))) > DARKEST_SEEN
}

/** The highest value up to which nothing is seen. */
export function seenFrom({ opacity }: Colouring): number {
  const first = opacity.findIndex(([, share]) => share > 0)
  return opacity[Math.max(0, first - 1)]![0]
}

/** A look as a row of colours that the graphics card can read off. */
import type { Look } from './messages.ts'

export const TABLE_LENGTH = 1024

type LookTable = { readonly from: number; readonly to: number; readonly rgba: Uint8Array }

/** Points that only say how it goes on for ever would make the table coarse. */
const inner = <Point>(points: readonly Point[]) => (points.length > 3 ? points.slice(1, -1) : points)

function readOff<Point extends readonly number[]>(points: readonly Point[], value: number, part: number): number {
  const next = points.findIndex(([at]) => at! >= value)
  if (next === 0) return points[0]![part]!
  if (next < 0) return points.at(-1)![part]!
  const [before, after] = [points[next - 1]!, points[next]!]
  return before[part]! + ((after[part]! - before[part]!) * (value - before[0]!)) / (after[0]! - before[0]!)
}

export function lookTable({ opacity, colours }: Look): LookTable {
  const values = [...inner(opacity), ...inner(colours)].map(([value]) => value)
  const [from, to] = [Math.min(...values), Math.max(...values)]
  const rgba = new Uint8Array(TABLE_LENGTH * 4)
  for (let place = 0; place < TABLE_LENGTH; place++) {
    const value = from + ((to - from) * place) / (TABLE_LENGTH - 1)
    for (const part of [1, 2, 3]) rgba[place * 4 + part - 1] = Math.round(readOff(colours, value, part) * 255)
    rgba[place * 4 + 3] = Math.round(readOff(opacity, value, 1) * 255)
  }
  return { from, to, rgba }
}

/** The highest value that is not seen, and none below it is. */
export function seenFrom({ opacity }: Look): number {
  const first = opacity.findIndex(([, share]) => share > 0)
  return opacity[Math.max(0, first - 1)]![0]
}

/**
 * A region row after row, as the columns where it begins and ends. Drawing in it costs as much as it is high, however
 * finely the image is cut.
 */
import type { Region, Resolution } from '../region.ts'

export type Spans = {
  readonly resolution: Resolution
  /** Of the first row, in cells from the corner of the image. */
  readonly top: number
  /** In each row: first cell inside, first one outside again, and so on, ascending. */
  readonly rows: readonly Row[]
}

export type Row = readonly number[]

export type Change = 'add' | 'take'

const NOTHING: Row = []

export function spansOf({ x, y, width, height, resolution = 1, runs, startsWithOne }: Region, finer: Resolution = resolution): Spans {
  const scale = finer / resolution
  const rows: number[][] = Array.from({ length: height }, () => [])
  let at = 0
  let isInside = startsWithOne === true
  for (const run of runs) {
    // A run goes on into the next row.
    const end = at + run
    while (at < end) {
      const row = Math.floor(at / width)
      const to = Math.min(end, (row + 1) * width)
      if (isInside) rows[row]!.push((x + at - row * width) * scale, (x + to - row * width) * scale)
      at = to
    }
    isInside = !isInside
  }
  return { resolution: finer, top: y * scale, rows: scale === 1 ? rows : rows.flatMap((row) => Array.from({ length: scale }, () => row)) }
}

/** Nothing where no cell is inside. */
export function regionOfSpans({ resolution, top, rows }: Spans): Region | undefined {
  const first = rows.findIndex((row) => row.length > 0)
  if (first < 0) return undefined
  const filled = rows.slice(first, rows.findLastIndex((row) => row.length > 0) + 1)
  let [left, right] = [Infinity, -Infinity]
  for (const row of filled) {
    if (row.length === 0) continue
    left = Math.min(left, row[0]!)
    right = Math.max(right, row.at(-1)!)
  }
  const width = right - left
  const turns: number[] = []
  filled.forEach((row, index) => {
    for (const column of row) {
      const turn = index * width + column - left
      // One row's end may be the next one's beginning.
      if (turns.at(-1) === turn) turns.pop()
      else turns.push(turn)
    }
  })
  const startsWithOne = turns[0] === 0
  const ends = startsWithOne ? turns.slice(1) : turns
  if (ends.at(-1) !== width * filled.length) ends.push(width * filled.length)
  const runs = ends.map((end, index) => end - (ends[index - 1] ?? 0))
  return { x: left, y: top + first, width, height: filled.length, resolution, runs, ...(startsWithOne && { startsWithOne }) }
}

/** Both must be cut equally finely. */
export function changed(before: Spans, by: Spans, change: Change): Spans {
  if (by.rows.length === 0) return before
  if (before.rows.length === 0) return change === 'add' ? by : before
  const top = change === 'add' ? Math.min(before.top, by.top) : before.top
  const bottom = change === 'add' ? Math.max(before.top + before.rows.length, by.top + by.rows.length) : before.top + before.rows.length
  const rows = Array.from({ length: bottom - top }, (_, row) =>
    changedRow(before.rows[top + row - before.top] ?? NOTHING, by.rows[top + row - by.top] ?? NOTHING, change))
  return { resolution: before.resolution, top, rows }
}

function changedRow(before: Row, by: Row, change: Change): Row {
  if (by.length === 0) return before
  const row: number[] = []
  let [first, second] = [0, 0]
  while (first < before.length || second < by.length) {
    const column = Math.min(before[first] ?? Infinity, by[second] ?? Infinity)
    if (before[first] === column) first += 1
    if (by[second] === column) second += 1
    // An odd number of turns so far: inside.
    const [was, is] = [first % 2 === 1, second % 2 === 1]
    const isInside = change === 'add' ? was || is : was && !is
    if (isInside !== (row.length % 2 === 1)) row.push(column)
  }
  return row
}

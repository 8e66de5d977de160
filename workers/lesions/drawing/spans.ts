/**
 * A region as a list of spans for each row. Drawing then takes time for each row and not for each cell, of which there
 * are very many at a fine resolution.
 */
import type { Region, Resolution } from '../region.ts'

export type Spans = {
  readonly resolution: Resolution
  /** The index of the first row, in cells of the image. */
  readonly top: number
  /** The columns where spans begin and end, alternating and in rising order. An end is the first cell outside. */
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
    // A run may go on in the next row and is split there.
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

/** Makes a region of the spans. Answers undefined if no cell is inside. */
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
  const borders: number[] = []
  filled.forEach((row, index) => {
    for (const column of row) {
      const border = index * width + column - left
      // A span that ends with its row may continue at the start of the next one, and then it is one run.
      if (borders.at(-1) === border) borders.pop()
      else borders.push(border)
    }
  })
  const startsWithOne = borders[0] === 0
  const ends = startsWithOne ? borders.slice(1) : borders
  if (ends.at(-1) !== width * filled.length) ends.push(width * filled.length)
  const runs = ends.map((end, index) => end - (ends[index - 1] ?? 0))
  return { x: left, y: top + first, width, height: filled.length, resolution, runs, ...(startsWithOne && { startsWithOne }) }
}

/** Whether cells of both regions lie on or beside each other. Both must have the same resolution. */
export const touch = (one: Spans, other: Spans): boolean =>
  one.rows.some((row, at) => [-1, 0, 1].some((beside) => {
    const near = other.rows[one.top + at + beside - other.top] ?? NOTHING
    return row.some((from, start) => start % 2 === 0 && near.some((to, index) => index % 2 === 0 && to <= row[start + 1]! && from <= near[index + 1]!))
  }))

/** Both regions must have the same resolution. */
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
    // After an odd number of borders one is inside a span.
    const [was, is] = [first % 2 === 1, second % 2 === 1]
    const isInside = change === 'add' ? was || is : was && !is
    if (isInside !== (row.length % 2 === 1)) row.push(column)
  }
  return row
}

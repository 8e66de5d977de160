/** Finds out which pieces of a lesion go on from one outlined slice to the next, and which end. */
import type { Region, Resolution } from '../region.ts'
import { regionOfSpans, spansOf, type Row } from './spans.ts'

/** A row of spans, and the number of its first one. All spans of both regions are counted through. */
type CountedRow = { readonly row: Row; readonly first: number }

const NO_ROW: CountedRow = { row: [], first: 0 }

/**
 * What becomes of the pieces of two outlined slices on the way from one to the other. Pieces that lie over each other are parts of
 * one body and change into each other. The rest of each slice has nothing on the other one.
 */
export type Transition = readonly [one: Region | undefined, other: Region | undefined]

export function transitionsBetween(one: Region, other: Region): readonly Transition[] {
  const resolution = Math.max(one.resolution ?? 1, other.resolution ?? 1) as Resolution
  let count = 0
  const layerOf = (region: Region): Layer => {
    const { top, rows } = spansOf(region, resolution)
    return { region, top, rows: rows.map((row) => ({ row, first: (count += row.length / 2) - row.length / 2 })) }
  }
  const layers = [layerOf(one), layerOf(other)] as const
  const joined = Int32Array.from({ length: count }, (_, span) => span)
  for (const { rows } of layers) rows.forEach((row, at) => joinRows(joined, row, rows[at + 1] ?? NO_ROW))
  const [{ top, rows }, under] = layers
  rows.forEach((row, at) => joinRows(joined, row, under.rows[top + at - under.top] ?? NO_ROW))

  const endOfFirst = under.rows[0]!.first
  const isIn = [new Uint8Array(count), new Uint8Array(count)] as const
  for (let span = 0; span < count; span++) isIn[span < endOfFirst ? 0 : 1][pieceOf(joined, span)] = 1
  const isShared = (span: number) => isIn[0][pieceOf(joined, span)] === 1 && isIn[1][pieceOf(joined, span)] === 1
  const piecesIn = (layer: Layer, areShared: boolean) => {
    const kept = layer.rows.map(({ row, first }) => row.filter((_, at) => isShared(first + (at >> 1)) === areShared))
    return kept.every((row, at) => row.length === layer.rows[at]!.row.length) ? layer.region : regionOfSpans({ resolution, top: layer.top, rows: kept })
  }
  const [first, last] = layers
  const all: readonly Transition[] = [[piecesIn(first, true), piecesIn(last, true)], [piecesIn(first, false), undefined], [undefined, piecesIn(last, false)]]
  return all.filter(([from, to]) => from ?? to)
}

type Layer = { readonly region: Region; readonly top: number; readonly rows: readonly CountedRow[] }

/** Notes that the spans of two rows hang together where they lie over each other. */
function joinRows(joined: Int32Array, { row, first }: CountedRow, { row: other, first: otherFirst }: CountedRow): void {
  let [at, otherAt] = [0, 0]
  while (at < row.length && otherAt < other.length) {
    const [end, otherEnd] = [row[at + 1]!, other[otherAt + 1]!]
    if (row[at]! < otherEnd && other[otherAt]! < end) joined[pieceOf(joined, first + at / 2)] = pieceOf(joined, otherFirst + otherAt / 2)
    if (end < otherEnd) at += 2
    else otherAt += 2
  }
}

/** The span that stands for the whole piece. The way to it gets shorter each time. */
function pieceOf(joined: Int32Array, span: number): number {
  let at = span
  while (joined[at] !== at) at = joined[at] = joined[joined[at]!]!
  return at
}

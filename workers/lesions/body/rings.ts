import type { Polygon } from '#shared/volume-records.ts'
import { piecesOf } from '../drawing/pieces.ts'
import type { LesionSlice } from './body.ts'
import { regionBetween } from './region-between.ts'

export type Ring = { readonly slice: number; readonly isFilledIn: boolean; readonly line: Polygon }

/** The lines around a lesion, and around its holes, on all slices from its first to its last. */
export function ringsOf(outlined: readonly LesionSlice[]): readonly Ring[] {
  return outlined.toSorted((a, b) => a.slice - b.slice).flatMap((here, index, slices) => {
    const next = slices[index + 1]
    return Array.from({ length: next ? next.slice - here.slice : 1 }, (_, step) => {
      const region = step === 0 ? here.region : regionBetween(here.region, next!.region, step / (next!.slice - here.slice))
      const lines = region ? piecesOf(region).flatMap(({ outer, holes }) => [outer, ...holes]) : []
      return lines.map((line): Ring => ({ slice: here.slice + step, isFilledIn: step > 0, line }))
    }).flat()
  })
}

/*
 * Turns outlined slices into closed lines, slice by slice, and has the regions in the gaps between
 * them estimated first.
 */
import type { Polygon } from '#shared/lesions/volume-records.ts'
import { piecesOf } from '../drawing/pieces.ts'
import type { LesionSlice } from './body.ts'
import { regionsBetween } from './region-between.ts'

export type Ring = { readonly slice: number; readonly isFilledIn: boolean; readonly line: Polygon }

/** The closed lines around a lesion and around its holes, on every slice from its first to its last. */
export function ringsOf(outlined: readonly LesionSlice[]): readonly Ring[] {
  return outlined.toSorted((a, b) => a.slice - b.slice).flatMap(({ slice, region }, index, slices) => {
    const next = slices[index + 1]
    const steps = next ? next.slice - slice : 1
    // Outlined slices 3 and 7 are four steps apart, so slices 4, 5 and 6 get the shares 0.25, 0.5
    // and 0.75.
    const shares = Array.from({ length: steps - 1 }, (_, step) => (step + 1) / steps)
    const regions = [region, ...(next && steps > 1 && !next.isApart ? regionsBetween({ from: region, to: next.region, shares }) : [])]
    return regions.flatMap((each, step) => {
      // An undefined estimate gives no lines but keeps its place, since its index determines the
      // slice number.
      const lines = each ? piecesOf(each).flatMap(({ outer, holes }) => [outer, ...holes]) : []
      return lines.map((line): Ring => ({ slice: slice + step, isFilledIn: step > 0, line }))
    })
  })
}

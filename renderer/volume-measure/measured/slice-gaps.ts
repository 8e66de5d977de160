/** Finds the slices between outlined ones, and how much of them the lesion covers by estimate. */
import { overlappingPieces } from '../../../workers/lesions/drawing/overlapping-pieces.ts'
import { areaOf, type Region } from '../../../workers/lesions/region.ts'
import type { LesionSlice } from '../../../workers/lesions/body/body.ts'
import type { Lesion, LesionDrawing } from '../../lesions/index.ts'
import { outlinedSlices } from './outlined-slices.ts'
import { gapBetween } from './slice-heights.ts'
import type { Stack } from './stack.ts'

/** Two neighbouring outlined slices with others between them. */
export type SliceGap = {
  readonly from: LesionSlice
  readonly to: LesionSlice
  /** For each slice between them how far it lies on the way from one to the other, from 0 to 1. */
  readonly shares: readonly number[]
  /**
   * The areas of what goes on from one outline to the other, in pixels. The area on each slice between them is estimated from
   * these. Undefined if the outlines do not overlap. Then the lesion is not continued between them, and nothing of it counts
   * there.
   */
  readonly areas: readonly [from: number, to: number] | undefined
}

/** By the two regions. Outlines change all the time while the user draws, but only few at once. */
const areas = new WeakMap<Region, WeakMap<Region, SliceGap['areas'] | null>>()

function areasBetween(from: Region, to: Region): SliceGap['areas'] {
  const known = areas.get(from) ?? new WeakMap<Region, SliceGap['areas'] | null>()
  areas.set(from, known)
  if (!known.has(to)) {
    const pieces = overlappingPieces(from, to)
    known.set(to, pieces ? [areaOf(pieces[0]), areaOf(pieces[1])] : null)
  }
  return known.get(to) ?? undefined
}

const gaps = new WeakMap<LesionDrawing['regions'], { readonly stack: Stack; readonly gaps: readonly SliceGap[] }>()

/** There are none as long as the distance between the slices is unknown. */
export function gapsOf(drawing: LesionDrawing, stack: Stack): readonly SliceGap[] {
  const known = gaps.get(drawing.regions)
  if (known?.stack === stack) return known.gaps
  const { spacingMm, positionsMm } = stack
  const outlined = spacingMm ? outlinedSlices(drawing, stack) : []
  const found = outlined.slice(1).flatMap((to, index): SliceGap[] => {
    const from = outlined[index]!
    const between = Array.from({ length: to.slice - from.slice - 1 }, (_, at) => from.slice + 1 + at)
    if (between.length === 0) return []
    const heights = { spacingMm: spacingMm!, positionsMm }
    const shares = between.map((slice) => gapBetween(heights, from.slice, slice) / gapBetween(heights, from.slice, to.slice))
    return [{ from, to, shares, areas: areasBetween(from.region, to.region) }]
  })
  gaps.set(drawing.regions, { stack, gaps: found })
  return found
}

/** The number of slices that count by an estimate which the user has not accepted yet. */
export const filledInCount = ({ drawing, interpolates }: Pick<Lesion, 'drawing' | 'interpolates'>, stack: Stack): number =>
  interpolates ? gapsOf(drawing, stack).reduce((sum, { areas: known, shares }) => (known ? sum + shares.length : sum), 0) : 0

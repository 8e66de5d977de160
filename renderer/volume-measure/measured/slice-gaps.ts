/** Finds the slices between outlined ones. */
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
}

const gaps = new WeakMap<LesionDrawing, { readonly stack: Stack; readonly gaps: readonly SliceGap[] }>()

/** There are none as long as the distance between the slices is unknown. */
export function gapsOf(drawing: LesionDrawing, stack: Stack): readonly SliceGap[] {
  const known = gaps.get(drawing)
  if (known?.stack === stack) return known.gaps
  const { spacingMm, positionsMm } = stack
  const outlined = spacingMm ? outlinedSlices(drawing, stack) : []
  const found = outlined.slice(1).flatMap((to, index): SliceGap[] => {
    const from = outlined[index]!
    const between = Array.from({ length: to.slice - from.slice - 1 }, (_, at) => from.slice + 1 + at)
    if (between.length === 0 || to.isApart) return []
    const heights = { spacingMm: spacingMm!, positionsMm }
    const shares = between.map((slice) => gapBetween(heights, from.slice, slice) / gapBetween(heights, from.slice, to.slice))
    return [{ from, to, shares }]
  })
  gaps.set(drawing, { stack, gaps: found })
  return found
}

/** The slices that count by an estimate, as indices in the stack. */
export const filledInSlices = ({ drawing, interpolates }: Pick<Lesion, 'drawing' | 'interpolates'>, stack: Stack): readonly number[] =>
  interpolates ? gapsOf(drawing, stack).flatMap(({ from, shares }) => shares.map((_, at) => from.slice + 1 + at)) : []

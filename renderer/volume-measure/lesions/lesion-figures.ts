/** What the drawing of a lesion amounts to. Slices are places in the stack, from 0. */
import { areaOf } from '../../../workers/lesions/region.ts'
import { GAP_WARN_MM } from './lesion-limits.ts'
import type { LesionDrawing, Line } from './lesion.ts'
import { outlinedSlices } from './outlined-slices.ts'
import { imageOf, type Stack } from './stack.ts'

type OutlinedSlice = { readonly slice: number; readonly areaMm2: number }

/** In the order of the stack; images that are not in it, or have no pixel spacing, count for nothing. */
export const outlinedSlicesOf = (drawing: LesionDrawing, stack: Stack): readonly OutlinedSlice[] =>
  outlinedSlices(drawing, stack).flatMap(({ slice, region }) => {
    const { pixelSpacing } = stack.images[slice]!
    return pixelSpacing ? [{ slice, areaMm2: areaOf(region) * pixelSpacing[0] * pixelSpacing[1] }] : []
  })

export type SliceVolume = {
  readonly volumeCm3: number
  readonly outlinedCount: number
  /** Filled in between them. */
  readonly interpolatedCount: number
  /** In mm, between neighbouring outlines. */
  readonly largestGap: number
  readonly gapWarning: boolean
}

/** Each slice counts with its area and its full height; in between, the area changes evenly. */
export function sliceVolumeOf(outlined: readonly OutlinedSlice[], spacingMm: number | undefined, interpolates: boolean): SliceVolume | undefined {
  const [first, last] = [outlined[0], outlined.at(-1)]
  if (!first || !last || !spacingMm) return undefined
  const pairs = outlined.slice(1).map((to, index) => ({ from: outlined[index]!, to, slices: to.slice - outlined[index]!.slice }))
  const drawn = outlined.reduce((sum, { areaMm2 }) => sum + areaMm2, 0)
  // Even steps between two areas add up to so many times their mean.
  const between = pairs.reduce((sum, { from, to, slices }) => sum + ((slices - 1) * (from.areaMm2 + to.areaMm2)) / 2, 0)
  const largestGap = Math.max(0, ...pairs.map(({ slices }) => slices)) * spacingMm
  return {
    volumeCm3: ((interpolates ? drawn + between : drawn) * spacingMm) / 1000,
    outlinedCount: outlined.length,
    interpolatedCount: interpolates ? last.slice - first.slice + 1 - outlined.length : 0,
    largestGap,
    gapWarning: largestGap > GAP_WARN_MM,
  }
}

export function lengthOf({ image, from, to }: Line, stack: Stack): number | undefined {
  const { pixelSpacing } = imageOf(stack, image) ?? {}
  return pixelSpacing && Math.hypot((to[0] - from[0]) * pixelSpacing[1], (to[1] - from[1]) * pixelSpacing[0])
}

export type AbcFigures = {
  readonly aMm?: number
  readonly bMm?: number
  /** From the first to the last marked slice, both included. */
  readonly sliceCount?: number
  readonly heightMm?: number
  readonly volumeCm3?: number
}

/** As far as they are known: half of what a box around the lesion would hold. */
export function abcFiguresOf({ lines: { a, b }, marks: { first, last } }: LesionDrawing, stack: Stack): AbcFigures {
  const [aMm, bMm] = [a, b].map((line) => line && lengthOf(line, stack))
  const places = [first, last].flatMap((uid) => (uid === undefined ? [] : (stack.places.get(uid) ?? [])))
  const sliceCount = places.length === 2 ? Math.abs(places[1]! - places[0]!) + 1 : undefined
  const heightMm = sliceCount && stack.spacingMm && sliceCount * stack.spacingMm
  const volumeCm3 = aMm && bMm && heightMm ? (aMm * bMm * heightMm) / 2 / 1000 : undefined
  return {
    ...(aMm && { aMm }), ...(bMm && { bMm }), ...(sliceCount && { sliceCount }), ...(heightMm && { heightMm }), ...(volumeCm3 && { volumeCm3 }),
  }
}

/** Something is drawn on an image without pixel spacing, so that there is no volume. */
export const isInPixels = ({ regions, lines }: LesionDrawing, stack: Stack): boolean =>
  [...regions.keys(), ...Object.values(lines).map((line) => line?.image ?? '')].some((uid) => {
    const image = imageOf(stack, uid)
    return image !== undefined && !image.pixelSpacing
  })

/** What the drawing of a lesion amounts to. Slices are places in the stack, from 0. */
import { areaOf } from '../../../workers/lesions/region.ts'
import { GAP_WARN_MM } from './lesion-limits.ts'
import type { LesionDrawing, Line } from '../../lesions/index.ts'
import { outlinedSlices } from './outlined-slices.ts'
import { gapBetween, heightOf } from './slice-heights.ts'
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
  /** Between them and left out, so that the lesion has gaps. */
  readonly leftOutCount: number
  /** In mm, between neighbouring outlines. */
  readonly largestGap: number
  readonly gapWarning: boolean
}

/** Each slice counts with its area and its full height; in between, the area changes evenly. */
export function sliceVolumeOf(outlined: readonly OutlinedSlice[], { spacingMm, positionsMm }: Stack, interpolates: boolean): SliceVolume | undefined {
  if (outlined.length === 0 || !spacingMm) return undefined
  const heights = { spacingMm, positionsMm }
  const pairs = outlined.slice(1).map((to, index) => ({ from: outlined[index]!, to }))
  const between = pairs.flatMap(({ from, to }) => Array.from({ length: to.slice - from.slice - 1 }, (_, index): OutlinedSlice => {
    const slice = from.slice + 1 + index
    const share = gapBetween(heights, from.slice, slice) / gapBetween(heights, from.slice, to.slice)
    return { slice, areaMm2: from.areaMm2 + share * (to.areaMm2 - from.areaMm2) }
  }))
  const counted = interpolates ? [...outlined, ...between] : outlined
  const largestGap = Math.max(0, ...pairs.map(({ from, to }) => gapBetween(heights, from.slice, to.slice)))
  return {
    volumeCm3: counted.reduce((sum, { slice, areaMm2 }) => sum + areaMm2 * heightOf(heights, slice), 0) / 1000,
    outlinedCount: outlined.length,
    interpolatedCount: interpolates ? between.length : 0,
    leftOutCount: interpolates ? 0 : between.length,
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
  const indices = [first, last].flatMap((uid) => (uid === undefined ? [] : (stack.indices.get(uid) ?? [])))
  const [lowest, highest] = [Math.min(...indices), Math.max(...indices)]
  const sliceCount = indices.length === 2 ? highest - lowest + 1 : undefined
  const { spacingMm, positionsMm } = stack
  const heightMm = sliceCount && spacingMm && heightOf({ spacingMm, positionsMm }, lowest, highest)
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

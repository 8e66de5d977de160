/** Measures a lesion from its drawing. Slices are indices in the stack, from 0. */
import { areaOf } from '../../../workers/lesions/region.ts'
import { GAP_WARN_MM } from './lesion-limits.ts'
import type { LesionDrawing, Line } from '../../lesions/index.ts'
import { outlinedSlices } from './outlined-slices.ts'
import { gapBetween, heightOf } from './slice-heights.ts'
import { imageOf, type Stack } from './stack.ts'

type OutlinedSlice = { readonly slice: number; readonly areaMm2: number }

/** The outlined areas in the order of the stack. Outlines on images without pixel spacing are left out. */
export const outlinedSlicesOf = (drawing: LesionDrawing, stack: Stack): readonly OutlinedSlice[] =>
  outlinedSlices(drawing, stack).flatMap(({ slice, region }) => {
    const { pixelSpacing } = stack.images[slice]!
    return pixelSpacing ? [{ slice, areaMm2: areaOf(region) * pixelSpacing[0] * pixelSpacing[1] }] : []
  })

export type SliceVolume = {
  readonly volumeCm3: number
  readonly outlinedCount: number
  /** The number of slices between outlines that count. */
  readonly interpolatedCount: number
  /** The number of slices between outlines that do not count. */
  readonly leftOutCount: number
  /** The largest distance in mm between two outlines with slices between them, on which the user could outline the lesion too. */
  readonly largestGap: number
  readonly gapWarning: boolean
}

/**
 * The volume is the sum of all areas times the height of their slices. The areas of slices between outlines are
 * interpolated.
 */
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
  const apart = pairs.filter(({ from, to }) => to.slice - from.slice > 1)
  const largestGap = Math.max(0, ...apart.map(({ from, to }) => gapBetween(heights, from.slice, to.slice)))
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
  /** The number of slices from the first to the last marked one, both included. */
  readonly sliceCount?: number
  readonly heightMm?: number
  readonly volumeCm3?: number
}

/** The figures of the ABC/2 method, as far as they are known. The volume is half of that of a box around the lesion. */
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

/** True if something is drawn on an image without pixel spacing. Then the lesion has no volume. */
export const isInPixels = ({ regions, lines }: LesionDrawing, stack: Stack): boolean =>
  [...regions.keys(), ...Object.values(lines).map((line) => line?.image ?? '')].some((uid) => {
    const image = imageOf(stack, uid)
    return image !== undefined && !image.pixelSpacing
  })

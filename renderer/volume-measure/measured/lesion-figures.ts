/** Measures a lesion from its drawing. Slices are indices in the stack, from 0. */
import { areaOf } from '../../../workers/lesions/region.ts'
import { GAP_WARN_MM } from './lesion-limits.ts'
import type { Lesion, LesionDrawing, Line } from '../../lesions/index.ts'
import { outlinedSlices } from './outlined-slices.ts'
import { gapsOf } from './slice-gaps.ts'
import { gapBetween, heightOf } from './slice-heights.ts'
import { imageOf, type Stack } from './stack.ts'

export type SliceVolume = {
  readonly volumeCm3: number
  readonly outlinedCount: number
  /** The number of slices between outlines that count with an estimated area. */
  readonly interpolatedCount: number
  /** True if there are slices between outlines, and none of them is to count. */
  readonly ignoresGaps: boolean
  /** The largest distance in mm between two outlined slices with others between them, on which the user could draw. */
  readonly largestGap: number
  readonly gapWarning: boolean
}

type Outlined = Pick<Lesion, 'drawing' | 'interpolates'>

/**
 * The volume is the sum of all areas times the height of their slices. Between two outlines the area changes evenly. Outlines on
 * images without pixel spacing have no area and are left out.
 */
export function sliceVolumeOf({ drawing, interpolates }: Outlined, stack: Stack): SliceVolume | undefined {
  const { images, spacingMm, positionsMm } = stack
  const pixelMm2 = (slice: number) => images[slice]!.pixelSpacing?.reduce((row, column) => row * column) ?? 0
  const outlined = outlinedSlices(drawing, stack).filter(({ slice }) => pixelMm2(slice) > 0)
  if (outlined.length === 0 || !spacingMm) return undefined
  const heights = { spacingMm, positionsMm }
  const mm3Of = (slice: number, pixels: number) => pixels * pixelMm2(slice) * heightOf(heights, slice)
  const gaps = gapsOf(drawing, stack)
  const filled = gaps.flatMap(({ from, to, shares }) => {
    const [first, last] = [areaOf(from.region), areaOf(to.region)]
    return shares.map((share, at) => mm3Of(from.slice + 1 + at, first + share * (last - first)))
  })
  const largestGap = Math.max(0, ...gaps.map(({ from, to }) => gapBetween(heights, from.slice, to.slice)))
  const counted = [...outlined.map(({ slice, region }) => mm3Of(slice, areaOf(region))), ...(interpolates ? filled : [])]
  return {
    volumeCm3: counted.reduce((sum, mm3) => sum + mm3, 0) / 1000,
    outlinedCount: outlined.length,
    interpolatedCount: interpolates ? filled.length : 0,
    ignoresGaps: !interpolates && gaps.length > 0,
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

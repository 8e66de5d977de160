import type { LesionSlice } from '../../../workers/lesions/body/body.ts'
import type { Spacing } from '../../../workers/lesions/body/diameters.ts'
import type { LesionDrawing } from '../../lesions/index.ts'
import { heightOf } from './slice-heights.ts'
import type { Stack } from './stack.ts'

/** In the order of the stack. Images that are not in the stack are left out. */
export const outlinedSlices = ({ regions }: LesionDrawing, stack: Stack): readonly LesionSlice[] =>
  [...regions]
    .flatMap(([uid, region]) => (stack.indices.has(uid) ? [{ slice: stack.indices.get(uid)!, region }] : []))
    .toSorted((a, b) => a.slice - b.slice)

/**
 * Of the voxels of a lesion that reaches from the first to the last of these slices. Where slices are uneven, each counts
 * with their mean height. Nothing where the images don't say how large their pixels are or how far apart they lie: then
 * there is nothing to measure.
 */
export function spacingOf({ images, spacingMm, positionsMm }: Stack, outlined: readonly LesionSlice[]): Spacing | undefined {
  const pixel = images.find(({ pixelSpacing }) => pixelSpacing)?.pixelSpacing
  if (!pixel || !spacingMm) return undefined
  const [first, last] = [outlined[0]?.slice ?? 0, outlined.at(-1)?.slice ?? 0]
  const slice = positionsMm ? heightOf({ spacingMm, positionsMm }, first, last) / (last - first + 1) : spacingMm
  return { row: pixel[0], column: pixel[1], slice }
}

import type { LesionSlice } from '../../../workers/lesions/body/body.ts'
import type { Spacing } from '../../../workers/lesions/body/diameters.ts'
import type { LesionDrawing } from './lesion.ts'
import type { Stack } from './stack.ts'

/** In the order of the stack. Images that are not in the stack are left out. */
export const outlinedSlices = ({ regions }: LesionDrawing, stack: Stack): readonly LesionSlice[] =>
  [...regions]
    .flatMap(([uid, region]) => (stack.places.has(uid) ? [{ slice: stack.places.get(uid)!, region }] : []))
    .toSorted((a, b) => a.slice - b.slice)

/** Nothing where the images don't say how large their pixels are or how far apart they lie: then there is nothing to measure. */
export function spacingOf({ images, spacingMm }: Stack): Spacing | undefined {
  const pixel = images.find(({ pixelSpacing }) => pixelSpacing)?.pixelSpacing
  return pixel && spacingMm ? { row: pixel[0], column: pixel[1], slice: spacingMm } : undefined
}

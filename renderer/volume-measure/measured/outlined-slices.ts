import type { LesionSlice } from '../../../workers/lesions/body/body.ts'
import type { Spacing } from '../../../workers/lesions/body/diameters.ts'
import type { LesionDrawing } from '../../lesions/index.ts'
import { heightOf } from './slice-heights.ts'
import type { Stack } from './stack.ts'

/** The outlines of a lesion in the order of the stack. Those on images that are not in the stack are left out. */
export function outlinedSlices({ regions, grownOn }: LesionDrawing, stack: Stack): readonly LesionSlice[] {
  const slices = [...regions]
    .flatMap(([uid, region]) => (stack.indices.has(uid) ? [{ slice: stack.indices.get(uid)!, region }] : []))
    .toSorted((a, b) => a.slice - b.slice)
  if (!grownOn) return slices
  return slices.map((each, index) => {
    const between = index > 0 ? stack.images.slice(slices[index - 1]!.slice + 1, each.slice) : []
    return between.some(({ uid }) => grownOn.has(uid)) ? { ...each, isApart: true } : each
  })
}

/**
 * The size of the voxels of a lesion. If slices lie unevenly, it is their mean height from the first to the last of
 * these slices. Answers undefined if the images lack their pixel spacing or the distance between slices, since nothing
 * can be measured then.
 */
export function spacingOf({ images, spacingMm, positionsMm }: Stack, outlined: readonly LesionSlice[]): Spacing | undefined {
  const pixel = images.find(({ pixelSpacing }) => pixelSpacing)?.pixelSpacing
  if (!pixel || !spacingMm) return undefined
  const [first, last] = [outlined[0]?.slice ?? 0, outlined.at(-1)?.slice ?? 0]
  const slice = positionsMm ? heightOf({ spacingMm, positionsMm }, first, last) / (last - first + 1) : spacingMm
  return { row: pixel[0], column: pixel[1], slice }
}

import type { InstanceRecord } from '#shared/instance-record.ts'
import type { LesionSlice } from '../../../workers/lesions/body/body.ts'
import type { Spacing } from '../../../workers/lesions/body/diameters.ts'
import type { LesionDrawing } from './lesion.ts'

/** The images of the cell, in their order. */
export type Stack = readonly InstanceRecord[]

export const outlinedSlices = ({ regions }: Pick<LesionDrawing, 'regions'>, images: Stack): readonly LesionSlice[] =>
  images.flatMap(({ sopInstanceUID }, slice) => {
    const region = regions.get(sopInstanceUID ?? '')
    return region ? [{ slice, region }] : []
  })

/** In mm; nothing where the images don't say how large their pixels are, for then there is nothing to measure. */
export function spacingOf(images: Stack, sliceSpacingMm: number): Spacing | undefined {
  const [row, column] = images.find(({ pixelSpacing }) => pixelSpacing)?.pixelSpacing ?? []
  return row! > 0 && column! > 0 && sliceSpacingMm > 0 ? { row: row!, column: column!, slice: sliceSpacingMm } : undefined
}

/** Which side of the patient lies at each edge of a reformatted image. Along a curved line this changes with the position. */
import { sidesOfPicture, type PictureSides } from '#shared/geometry/body-planes.ts'
import { scaled } from '#shared/geometry/vectors.ts'
import type { PlacedFrame } from '../line/frame.ts'

export type CprView = 'coronal' | 'sagittal' | 'crossSection'

/** Whether the samples of a row are drawn from right to left, and the rows from bottom to top. */
export type Mirroring = { readonly sideways: boolean; readonly upright: boolean }

/**
 * Images are mirrored so that the patient's sides are where the reference views have them: the samples of a row run
 * towards the patient's right, which belongs on the left, and a cross-section might stand on its head.
 */
export const mirroringOf = (view: CprView, { posterior: [, y, z] }: PlacedFrame): Mirroring => ({
  sideways: view !== 'sagittal',
  upright: view === 'crossSection' && z > y,
})

export function sidesOf(view: CprView, frame: PlacedFrame): PictureSides {
  const { tangent, lateral, posterior } = frame
  const right = view === 'sagittal' ? posterior : scaled(lateral, -1)
  const up = view !== 'crossSection' ? tangent : mirroringOf(view, frame).upright ? posterior : scaled(posterior, -1)
  return sidesOfPicture(right, up)
}

/** To which side of the patient the edges of an image lie, at one position along the line. */
import { patientSides } from '#shared/geometry/body-planes.ts'
import { cross, scaled } from '#shared/geometry/vectors.ts'
import type { PlacedFrame } from '../line/frame.ts'

export type CprView = 'coronal' | 'sagittal' | 'crossSection'

/** How the samples are drawn: from the right to the left, from the bottom to the top. */
export type Mirroring = { readonly sideways: boolean; readonly upright: boolean }

/**
 * Samples that run towards the patient's right are drawn from right to left, and a cross-section never stands on its
 * head: the sides of the patient are where the reference views have them.
 */
export const mirroringOf = (view: CprView, { posterior: [, y, z] }: PlacedFrame): Mirroring => ({
  sideways: view !== 'sagittal',
  upright: view === 'crossSection' && z > y,
})

export function sidesOf(view: CprView, frame: PlacedFrame): ReturnType<typeof patientSides> {
  const { tangent, lateral, posterior } = frame
  const right = view === 'sagittal' ? posterior : scaled(lateral, -1)
  const up = view !== 'crossSection' ? tangent : mirroringOf(view, frame).upright ? posterior : scaled(posterior, -1)
  return patientSides({ up, normal: cross(right, up) })
}

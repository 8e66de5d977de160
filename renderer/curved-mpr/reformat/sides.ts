/** To which side of the patient the edges of an image lie, at one position along the line. */
import { patientSides } from '#shared/geometry/body-planes.ts'
import { along, cross } from '#shared/geometry/vectors.ts'
import type { Vector3 } from '#shared/images/instance-record.ts'
import type { PlacedFrame } from '../line/frame.ts'

export type CprView = 'coronal' | 'sagittal' | 'crossSection'

/** How the samples are drawn: from the right to the left, from the bottom to the top. */
export type Mirroring = { readonly sideways: boolean; readonly upright: boolean }

/**
 * Samples that run towards the patient's right are drawn from right to left, and a cross-section never stands on its
 * head: the sides of the patient are where the reference views have them.
 */
export const mirroringOf = (view: CprView, { anterior: [, y, z] }: PlacedFrame): Mirroring => ({
  sideways: view !== 'sagittal',
  upright: view === 'crossSection' && z > y,
})

export function sidesOf(view: CprView, frame: PlacedFrame): ReturnType<typeof patientSides> {
  const { tangent, lateral, anterior } = frame
  const against = (way: Vector3) => along([0, 0, 0], [-1, way])
  const right = view === 'sagittal' ? anterior : against(lateral)
  const up = view !== 'crossSection' ? tangent : mirroringOf(view, frame).upright ? anterior : against(anterior)
  return patientSides({ up, normal: cross(right, up) })
}

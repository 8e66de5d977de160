/** Which side of the patient lies at each edge of a reformatted image. Along a curved line this changes with the position. */
import { sidesOfPicture, type PictureSides } from '#shared/geometry/body-planes.ts'
import { minus, scaled, unit, type Vector3 } from '#shared/geometry/vectors.ts'
import type { PlacedFrame } from '../line/frame.ts'
import type { CprBundle } from './cpr-image.ts'
import { frameAtPosition } from './straighten.ts'

export type CprView = 'coronal' | 'sagittal' | 'crossSection'

/** Whether the samples of a row are drawn from right to left, and the rows from bottom to top. */
export type Mirroring = { readonly sideways: boolean; readonly upright: boolean }

/**
 * Images are mirrored so that the patient's sides are where the reference views have them: his right or his front belongs on the
 * left. Along a jaw, the samples of a cross-section run towards his right in one half and towards his left in the other, and the
 * rows might stand on their heads. Where an upright vessel runs sideways, head and feet are on the left and the right, and a slight
 * dip there must not mirror the image while the user goes along it.
 */
export const mirroringOf = (view: CprView, { lateral, posterior: [, y, z] }: PlacedFrame): Mirroring => ({
  sideways: view === 'coronal' || (view === 'crossSection' && lateral[0] + lateral[1] <= Math.abs(lateral[2])),
  upright: view === 'crossSection' && z > y,
})

/** From the lower end of a strip to its upper one. A line that leads over an arch may rise at the position and yet end at the feet. */
function upAlongStrip({ polyline, coronal: { superiorFirst } }: CprBundle): Vector3 {
  const way = minus(polyline.at(-1)!, polyline[0]!)
  return unit(superiorFirst ? scaled(way, -1) : way)
}

export function sidesOf(view: CprView, bundle: CprBundle, position: number): PictureSides {
  const frame = frameAtPosition(bundle, position)
  const { lateral, posterior } = frame
  const { sideways, upright } = mirroringOf(view, frame)
  const right = view === 'sagittal' ? posterior : scaled(lateral, sideways ? -1 : 1)
  const up = view !== 'crossSection' ? upAlongStrip(bundle) : scaled(posterior, upright ? 1 : -1)
  return sidesOfPicture(right, up)
}

import { namedDirection } from '#shared/geometry/named-direction.ts'
import { directionsOf } from '#shared/geometry/slices/slice-plane.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { numbersOf, textOf } from './header-values.ts'
import { headerOfImage } from './image-header.ts'
import type { ImageId } from './image-id.ts'
import { states } from './image-plane.ts'

/**
 * Where in the patient the rows of an image lead, and its columns. Undefined where the file does not say. Radiographs, which have no
 * position in the patient, name the sides by letters.
 */
export function directionsOfImage(imageId: ImageId): readonly [row: Vector3, column: Vector3] | undefined {
  const header = headerOfImage(imageId) ?? {}
  if (states(header, 'ImageOrientationPatient')) return directionsOf(numbersOf(header.ImageOrientationPatient))
  // Of animals on four legs the letters name other sides.
  if (textOf(header.AnatomicalOrientationType) === 'QUADRUPED') return undefined
  const [row, column] = String(header.PatientOrientation ?? '').split(/[\\,]/).map(namedDirection)
  return row && column && [row, column]
}

import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { PlacedFrame } from '../line/frame.ts'

/** An image made of samples across the centre line, row after row, in the volume's own values. */
export type CprImage = {
  readonly width: number
  readonly height: number
  /** The distance between two rows. */
  readonly spacingAlongMm: number
  /** The distance between two columns. */
  readonly spacingAcrossMm: number
  readonly data: Float32Array
  /** Only strips have this: true if their first row belongs to the first point of the line, false if it belongs to the last. */
  readonly superiorFirst?: boolean
}

/** Everything that is made from one centre line. */
export type CprBundle = {
  readonly coronal: CprImage
  readonly sagittal: CprImage
  /** The centre line in the patient, in even steps: the strips have one row for each of these points. */
  readonly polyline: readonly Vector3[]
  /** One frame for each point of the polyline. */
  readonly frames: readonly PlacedFrame[]
}

import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { PlacedFrame } from '../line/frame.ts'

/** Samples across the centre line, row after row, in the volume's own values. */
export type CprImage = {
  readonly width: number
  readonly height: number
  /** From row to row. */
  readonly spacingAlongMm: number
  /** From column to column. */
  readonly spacingAcrossMm: number
  readonly data: Float32Array
  /** Of a strip: whether its rows run as the line does, or against it. */
  readonly superiorFirst?: boolean
}

/** What one centre line gives. */
export type CprBundle = {
  readonly coronal: CprImage
  readonly sagittal: CprImage
  /** The line in even steps: a point for each row of the strips. */
  readonly polyline: readonly Vector3[]
  /** At each of its points. */
  readonly frames: readonly PlacedFrame[]
}

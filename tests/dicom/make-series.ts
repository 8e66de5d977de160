import type { Attributes } from './attributes.ts'

type SeriesShape = {
  readonly slices: number
  /** Each position is imaged at as many trigger times. */
  readonly phases?: number
  readonly spacing?: number
}

/** The attributes of a stack of parallel axial slices, from the feet up, phase after phase. */
export function makeSeries({ slices, phases = 1, spacing = 1 }: SeriesShape, common: Attributes = {}): Attributes[] {
  return Array.from({ length: slices * phases }, (_, index) => ({
    ImagePositionPatient: [0, 0, (index % slices) * spacing],
    ImageOrientationPatient: [1, 0, 0, 0, 1, 0],
    SliceThickness: spacing,
    FrameOfReferenceUID: '1.2.826.0.1.3680043.10.1.9',
    ...(phases > 1 ? { TriggerTime: Math.floor(index / slices) * 40 } : {}),
    InstanceNumber: index + 1,
    ...common,
  }))
}

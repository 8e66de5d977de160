/** Converts the settings of the semi-automatic method to those that are saved with a lesion, and back. */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import type { Stack } from './stack.ts'
import { newWizard, type Wizard } from '../../lesions/index.ts'

type ThresholdParams = NonNullable<VolumeResultRecord['threshold']>

/** The settings by which a lesion grows, as they are saved. Answers undefined until a range of values is chosen. */
export function thresholdParamsOf({ seed, range, bounds, box }: Wizard, stack: Stack): ThresholdParams | undefined {
  if (!range || range.high <= range.low) return undefined
  const slice0 = seed ? stack.indices.get(seed.image) : undefined
  return {
    seed: seed && slice0 !== undefined ? { slice0, x: seed.x, y: seed.y } : null,
    seedValue: seed?.value ?? null,
    ...range,
    sliderMin: bounds.min,
    sliderMax: bounds.max,
    boxPx: box,
  }
}

/** The settings of a saved lesion that is opened again. It is at the last step, where it can be corrected. */
export function finishedWizard(params: ThresholdParams | undefined, outlinedSlices: number, stack: Stack, isCt: boolean): Wizard {
  const image = params?.seed && stack.images[params.seed.slice0]?.uid
  const range = { low: params?.low ?? 0, high: params?.high ?? 0 }
  return {
    ...newWizard(isCt),
    step: 5,
    isChecked: true,
    grownSlices: outlinedSlices,
    showsRange: false,
    range,
    suggested: range,
    bounds: { min: params?.sliderMin ?? 0, max: params?.sliderMax ?? 0 },
    box: params?.boxPx ?? null,
    seed: params?.seed && image ? { image, x: params.seed.x, y: params.seed.y, value: params.seedValue } : null,
  }
}

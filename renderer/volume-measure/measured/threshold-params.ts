/** Converts the settings of the semi-automatic method to those that are saved with a lesion, and back. */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import type { Stack } from './stack.ts'
import { newWizard, type Growth, type GrowthSettings, type Wizard } from '../../lesions/index.ts'

type ThresholdParams = NonNullable<VolumeResultRecord['threshold']>

/** The settings by which a lesion grows, as they are saved. Answers undefined until a range of values is chosen. */
export function thresholdParamsOf({ seed, range, bounds, box }: GrowthSettings, stack: Stack): ThresholdParams | undefined {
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

/** On how many slices a lesion has grown is not saved, but all that are outlined count as grown. */
export function growthOf({ seed, seedValue, low, high, sliderMin, sliderMax, boxPx }: ThresholdParams, stack: Stack, outlinedSlices: number): Growth {
  const image = seed && stack.images[seed.slice0]?.uid
  return {
    seed: seed && image ? { image, x: seed.x, y: seed.y, value: seedValue } : null,
    range: { low, high },
    bounds: { min: sliderMin, max: sliderMax },
    box: boxPx,
    grownSlices: outlinedSlices,
  }
}

const UNKNOWN: GrowthSettings = { seed: null, range: { low: 0, high: 0 }, bounds: { min: 0, max: 0 }, box: null }

/** A saved lesion that has grown needs small corrections at most. */
const FINE_BRUSH: Wizard['brush'] = { brush: 'add', brushMm: 4 }

/** The method of a saved lesion that is opened again. It is at the last step, where the lesion can be corrected. */
export const finishedWizard = (growth: GrowthSettings = UNKNOWN, outlinedSlices: number, isCt: boolean): Wizard =>
  ({ ...newWizard(isCt), ...growth, step: 5, isChecked: true, grownSlices: outlinedSlices, showsRange: false, brush: FINE_BRUSH, suggested: growth.range })

import type { Types } from '@cornerstonejs/core'
import { ProbeTool } from '@cornerstonejs/tools'
import { pixelValueAt } from '../headers/pixel-values.ts'

type ProbeSample = { index: Types.Point3 | null; Modality?: string }

const IMAGE_TARGET = 'imageId:'

/**
 * Reads pixel values on every slice. The toolkit's own probe reads none from the second slice on, because it uses the
 * slice number as a depth that a single image does not have.
 */
export class StackProbeTool extends ProbeTool {
  static override toolName = 'Probe'

  override _calculateCachedStats(...args: Parameters<ProbeTool['_calculateCachedStats']>) {
    const samples = super._calculateCachedStats(...args) as Record<string, ProbeSample>
    for (const [target, sample] of Object.entries(samples)) {
      if (!target.startsWith(IMAGE_TARGET) || sample.Modality === 'ECG') continue
      const [column = NaN, row = NaN] = sample.index ?? []
      const pixel = pixelValueAt(target.slice(IMAGE_TARGET.length), column, row)
      // The toolkit takes the values of every CT for Hounsfield units.
      Object.assign(sample, { value: pixel?.value, modalityUnit: pixel?.unit })
    }
    return samples
  }
}

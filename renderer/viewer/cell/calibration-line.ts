import type { Annotation } from '../../imaging/index.ts'
import { TOOLS } from '../../tools/index.ts'

type CalibrationLine = { readonly length: number; readonly unit: string }

/** What a drawing tells a calibration: nothing unless it is a line of some length. */
export function calibrationLineOf({ metadata, data }: Annotation): CalibrationLine | undefined {
  if (metadata?.toolName !== TOOLS.length.toolkit) return undefined
  const [stats] = Object.values(data.cachedStats ?? {}) as { readonly length?: number; readonly unit?: string }[]
  const { length = NaN, unit = 'mm' } = stats ?? {}
  return Number.isFinite(length) && length > 0 ? { length, unit } : undefined
}

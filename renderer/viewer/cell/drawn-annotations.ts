/** What follows when the user has drawn something on a cell. */
import { reportUsage } from '../../analytics/index.ts'
import { redrawAnnotations, removeAnnotations, type Annotation } from '../../imaging/index.ts'
import { toolOfAnnotation, TOOLS } from '../../tools/index.ts'

type CalibrationLine = { readonly length: number; readonly unit: string }

/** `onCalibrationLine` is there while the next length line is to be the known distance of a calibration. */
export function noteDrawn(
  viewportId: string,
  annotation: Annotation,
  onCalibrationLine: ((line: CalibrationLine) => void) | undefined,
): void {
  const tool = toolOfAnnotation(annotation.metadata?.toolName)
  const line = onCalibrationLine && tool === TOOLS.length ? measuredLine(annotation) : undefined
  if (line) {
    removeAnnotations([annotation])
    redrawAnnotations(viewportId)
    onCalibrationLine?.(line)
    return
  }
  if (tool?.feature) reportUsage({ type: 'featureUsed', feature: tool.feature })
  if (tool?.region) reportUsage({ type: 'featureResult', feature: 'roi', result: 'ok', roiType: tool.region })
}

function measuredLine({ data }: Annotation): CalibrationLine | undefined {
  const [stats] = Object.values(data.cachedStats ?? {}) as { readonly length?: number; readonly unit?: string }[]
  const { length = NaN, unit = 'mm' } = stats ?? {}
  return Number.isFinite(length) && length > 0 ? { length, unit } : undefined
}

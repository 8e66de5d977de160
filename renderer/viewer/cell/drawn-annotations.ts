/** What follows when the user has drawn something on a cell. */
import { reportUsage, type RoiType, type UsedFeature } from '../../analytics/index.ts'
import { redrawAnnotations, removeAnnotations, TOOL, type Annotation } from '../../imaging/index.ts'

type CalibrationLine = { readonly length: number; readonly unit: string }

const COUNTED: Readonly<Record<string, UsedFeature>> = {
  [TOOL.probe]: 'probe',
  [TOOL.bidirectional]: 'bidirectional',
  [TOOL.windowLevelRegion]: 'region_wl',
}
const REGIONS: Readonly<Record<string, RoiType>> = {
  [TOOL.rectangle]: 'rectangle',
  [TOOL.ellipse]: 'ellipse',
  [TOOL.freehand]: 'freehand',
}

/** `onCalibrationLine` is there while the next length line is to be the known distance of a calibration. */
export function noteDrawn(
  viewportId: string,
  annotation: Annotation,
  onCalibrationLine: ((line: CalibrationLine) => void) | undefined,
): void {
  const tool = annotation.metadata?.toolName ?? ''
  const line = onCalibrationLine && tool === TOOL.length ? measuredLine(annotation) : undefined
  if (line) {
    removeAnnotations([annotation])
    redrawAnnotations(viewportId)
    onCalibrationLine?.(line)
    return
  }
  const feature = COUNTED[tool]
  const roiType = REGIONS[tool]
  if (feature) reportUsage({ type: 'featureUsed', feature })
  if (roiType) reportUsage({ type: 'featureResult', feature: 'roi', result: 'ok', roiType })
}

function measuredLine({ data }: Annotation): CalibrationLine | undefined {
  const [stats] = Object.values(data.cachedStats ?? {}) as { readonly length?: number; readonly unit?: string }[]
  const { length = NaN, unit = 'mm' } = stats ?? {}
  return Number.isFinite(length) && length > 0 ? { length, unit } : undefined
}

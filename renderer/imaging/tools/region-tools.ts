/**
 * The toolkit's three region tools with figures of our own. Theirs take seconds for a large region, in each of which
 * the window stands still, and their values depend on what has been displayed before.
 */
import {
  annotation as toolkitAnnotations, EllipticalROITool, Enums, PlanarFreehandROITool, RectangleROITool, utilities,
} from '@cornerstonejs/tools'
import { regionStatistics } from '../measure/region-statistics.ts'
import { regionOf } from '../measure/region-values.ts'
import { elementShowing, drawnOn, redrawAnnotations, type Annotation } from './annotations.ts'

/** While a region is dragged. */
const PAUSE_MS = 100

function measure(annotation: Annotation): void {
  const { data } = annotation
  const region = regionOf(annotation, drawnOn(annotation))
  const stats = region && regionStatistics(region)
  if (stats) data.cachedStats = Object.fromEntries(Object.keys(data.cachedStats ?? {}).map((target) => [target, stats]))
  const wasChanged = annotation.invalidated
  annotation.invalidated = false
  const element = wasChanged && elementShowing(drawnOn(annotation))
  if (!element) return
  toolkitAnnotations.state.triggerAnnotationModified(annotation, element, Enums.ChangeTypes.StatsUpdated)
  // Another cell may show the same image.
  redrawAnnotations()
}

type ToolClass = typeof RectangleROITool | typeof EllipticalROITool | typeof PlanarFreehandROITool

function withOwnFigures(tool: ToolClass): ToolClass {
  const Tool = tool as new (...props: unknown[]) => object
  return class extends Tool {
    constructor(...props: unknown[]) {
      super(...props)
      const _throttledCalculateCachedStats = utilities.throttle(measure, PAUSE_MS, { trailing: true })
      Object.assign(this, { _calculateCachedStats: measure, _throttledCalculateCachedStats })
    }
  } as unknown as ToolClass
}

export const regionTools = [RectangleROITool, EllipticalROITool, PlanarFreehandROITool].map(withOwnFigures)

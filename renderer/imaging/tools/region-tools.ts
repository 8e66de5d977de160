/**
 * The toolkit's three region tools with figures of our own. Theirs take seconds for a large region, in each of which
 * the window stands still, and their values depend on what has been displayed before.
 */
import type { Types as CoreTypes } from '@cornerstonejs/core'
import {
  annotation as toolkitAnnotations, EllipticalROITool, Enums, PlanarFreehandROITool, RectangleROITool, utilities,
} from '@cornerstonejs/tools'
import { regionStatistics } from '../measure/region-statistics.ts'
import { regionOf } from '../measure/region-values.ts'
import { placeOf, type Annotation } from './annotations.ts'

type Measure = (annotation: Annotation, ...rest: unknown[]) => void

/** While a region is dragged. */
const PAUSE_MS = 100

/** What the toolkit calls with the annotation first and the viewport's element last. */
const measure: Measure = (annotation, ...rest) => {
  const { viewport } = rest.at(-1) as CoreTypes.IEnabledElement
  const { data } = annotation
  const region = regionOf(annotation, placeOf(annotation))
  const stats = region && regionStatistics(region)
  if (stats) data.cachedStats = Object.fromEntries(Object.keys(data.cachedStats ?? {}).map((target) => [target, stats]))
  const wasChanged = annotation.invalidated
  annotation.invalidated = false
  if (wasChanged) toolkitAnnotations.state.triggerAnnotationModified(annotation, viewport.element, Enums.ChangeTypes.StatsUpdated)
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

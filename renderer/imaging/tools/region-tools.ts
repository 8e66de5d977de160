/**
 * The toolkit's tools that enclose a region, with figures of our own. The toolkit's figures take seconds for a large
 * region, during which the window stands still, and their values depend on what was displayed before.
 */
import {
  annotation as toolkitAnnotations, EllipticalROITool, Enums, PlanarFreehandROITool, RectangleROITool, utilities,
} from '@cornerstonejs/tools'
import { ellipseOutline, freehandOutline, rectangleOutline, type Outline } from '../measure/outline.ts'
import { regionStatistics } from '../measure/region-statistics.ts'
import { regionWithin, type Region } from '../measure/region-values.ts'
import { allAnnotations, drawnOn, elementShowing, redrawAnnotations, slabBehind, type Annotation } from '../annotations/annotations.ts'

type ToolClass = { new (...props: never[]): object; readonly toolName: string }

/** The tools, by the names that the toolkit gives to their drawings. */
const REGIONS = {
  RectangleROI: { tool: RectangleROITool, outline: rectangleOutline },
  EllipticalROI: { tool: EllipticalROITool, outline: ellipseOutline },
  PlanarFreehandROI: { tool: PlanarFreehandROITool, outline: freehandOutline },
} as const satisfies Record<string, { readonly tool: ToolClass; readonly outline: Outline }>

export type RegionToolName = keyof typeof REGIONS

/**
 * The region that a drawing encloses. Answers undefined for a drawing that encloses nothing, and while the image or
 * volume beneath it is not in memory.
 */
export function regionOf(annotation: Annotation): Region | undefined {
  const { outline } = REGIONS[annotation.metadata?.toolName as RegionToolName] ?? {}
  return outline && regionWithin(outline(annotation.data), drawnOn(annotation), slabBehind(annotation))
}

/** After what the planes show of their volume has changed. */
export function measureRegionsAgain(): void {
  for (const annotation of allAnnotations()) if (annotation.metadata!.toolName in REGIONS) annotation.invalidated = true
  redrawAnnotations()
}

/** The least time between two measurements while a region is dragged. */
const PAUSE_MS = 100

function measure(annotation: Annotation): void {
  const { data } = annotation
  const region = regionOf(annotation)
  const stats = region && regionStatistics(region)
  if (stats) data.cachedStats = Object.fromEntries(Object.keys(data.cachedStats ?? {}).map((target) => [target, stats]))
  const wasChanged = annotation.invalidated
  annotation.invalidated = false
  const element = wasChanged && elementShowing(drawnOn(annotation))
  if (!element) return
  toolkitAnnotations.state.triggerAnnotationModified(annotation, element, Enums.ChangeTypes.StatsUpdated)
  // Another cell may show the same image, and there the figures beside the region must change too.
  redrawAnnotations()
}

function withOwnFigures(tool: ToolClass): ToolClass {
  const Tool = tool as unknown as new (...props: unknown[]) => object
  return class extends Tool {
    constructor(...props: unknown[]) {
      super(...props)
      const _throttledCalculateCachedStats = utilities.throttle(measure, PAUSE_MS, { trailing: true })
      Object.assign(this, { _calculateCachedStats: measure, _throttledCalculateCachedStats })
    }
  } as unknown as ToolClass
}

export const regionTools = Object.fromEntries(
  Object.entries(REGIONS).map(([name, { tool }]) => [name, withOwnFigures(tool)]),
) as Record<RegionToolName, ToolClass>

/** Tells which lines are drawn on the image that a viewport shows, so that the text of one drawing keeps off the others. */
import type { Types as CoreTypes } from '@cornerstonejs/core'
import { annotation as toolkitAnnotations, Enums, ToolGroupManager, type AnnotationDisplayTool } from '@cornerstonejs/tools'
import { midpoint, type Vector3 } from '#shared/geometry/vectors.ts'
import type { Point } from '#shared/geometry/view-place.ts'
import type { Annotation } from '../annotations/annotations.ts'
import { mannerOf } from '../annotations/manners.ts'
import { outlineOf, pointsOf } from '../measure/outline.ts'
import { lineAround, lineThrough, type Drawn } from './drawn-lines.ts'

/** A line with more points is drawn through some of them. No text comes so close to it that this matters. */
const MOST_POINTS = 32

export function thinned<Item>(items: readonly Item[]): readonly Item[] {
  const step = Math.ceil(items.length / MOST_POINTS)
  return step < 2 ? items : items.filter((_, index) => index % step === 0 || index === items.length - 1)
}

/** The circle around a single point reaches this far. */
const CIRCLE_PX = 6

function drawnBy({ metadata, data }: Annotation, toScreen: (point: Vector3) => Point): Drawn {
  const tool = metadata?.toolName
  const outline = outlineOf(tool, data)
  if (outline.length > 0) return lineAround(thinned(outline).map(toScreen))
  // While a drawing is a single point, the toolkit does not know the others.
  const points = thinned(pointsOf(data)).filter((point) => point.every(Number.isFinite))
  const places = points.map(toScreen)
  if (places.length === 1) {
    const [x, y] = places[0]!
    return lineAround(([[-1, -1], [1, -1], [1, 1], [-1, 1]] as const).map(([right, down]) => [x + right * CIRCLE_PX, y + down * CIRCLE_PX]))
  }
  const { inPairs, joinsMiddles } = mannerOf(tool)
  if (!inPairs) return lineThrough(places)
  const [a, b, c, d] = points
  const pairs = [places.slice(0, 2), places.slice(2), joinsMiddles && a && b && c && d ? [midpoint(a, b), midpoint(c, d)].map(toScreen) : []]
  return { lines: pairs.flatMap((pair) => lineThrough(pair).lines), regions: [] }
}

/** Either of the kinds of viewports that show drawings. */
export type Viewport = CoreTypes.IEnabledElement['viewport']

/** What the toolkit's tools have drawn, by the ids of the drawings. */
export function drawingsOn(viewport: Viewport, tools?: ReadonlySet<string>): ReadonlyMap<string, Drawn> {
  const { id, renderingEngineId, element } = viewport
  const group = ToolGroupManager.getToolGroupForViewport(id, renderingEngineId)
  const drawn = new Map<string, Drawn>()
  for (const name of Object.keys(group?.toolOptions ?? {})) {
    const isShown = group!.getToolOptions(name)?.mode !== Enums.ToolModes.Disabled && name !== 'Label' && tools?.has(name) !== false
    const all = isShown ? toolkitAnnotations.state.getAnnotations(name, element) : []
    const shown = all.length > 0 ? (group!.getToolInstance(name) as Partial<AnnotationDisplayTool>).filterInteractableAnnotationsForElement?.(element, all) : undefined
    for (const annotation of shown ?? []) {
      drawn.set(annotation.annotationUID!, drawnBy(annotation, (point) => viewport.worldToCanvas([...point])))
    }
  }
  return drawn
}

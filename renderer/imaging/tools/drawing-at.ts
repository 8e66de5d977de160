import { annotation, AnnotationTool, ToolGroupManager } from '@cornerstonejs/tools'
import type { Annotation } from '../annotations/annotations.ts'
import { getEnabledViewport, RENDERING_ENGINE_ID } from '../stack/viewports.ts'

const toolsOf = (viewportId: string): readonly AnnotationTool[] =>
  Object.values(ToolGroupManager.getToolGroupForViewport(viewportId, RENDERING_ENGINE_ID)?.getToolInstances() ?? {}).filter((tool) => tool instanceof AnnotationTool)

/** Whether the drawing lies on the slice that the viewport shows now, or did so before it was deleted. */
export function isOnShownSlice(viewportId: string, drawing: Annotation): boolean {
  const element = getEnabledViewport(viewportId)?.element
  const tool = toolsOf(viewportId).find((each) => each.getToolName() === drawing.metadata?.toolName)
  return element !== undefined && (tool?.filterInteractableAnnotationsForElement(element, [drawing]) ?? []).length > 0
}

/** How close to a drawing the pointer must be to grab it, in px. The toolkit uses the same distance. */
const DRAWING_REACH_PX = 6

/** The drawing that a press at this position would grab. `place` is in px from the upper left corner of the viewport. */
export function drawingAt(viewportId: string, place: readonly [x: number, y: number]): Annotation | undefined {
  const element = getEnabledViewport(viewportId)?.element
  for (const tool of element ? toolsOf(viewportId) : []) {
    const drawn = annotation.state.getAnnotations(tool.getToolName(), element!)
    const near = (tool.filterInteractableAnnotationsForElement(element!, drawn) ?? []).find(
      (each) =>
        tool.getHandleNearImagePoint(element!, each, [...place], DRAWING_REACH_PX) ||
        tool.isPointNearTool(element!, each, [...place], DRAWING_REACH_PX, 'mouse'),
    )
    if (near) return near
  }
  return undefined
}

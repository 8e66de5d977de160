import { BaseVolumeViewport, type Types } from '@cornerstonejs/core'
import { annotation, AnnotationTool, Enums, ToolGroupManager } from '@cornerstonejs/tools'
import { dot, type Vector3 } from '#shared/geometry/vectors.ts'
import { drawnOn, type Annotation } from '../annotations/annotations.ts'
import { pointsOf } from '../measure/outline.ts'
import { sliceThrough } from '../measure/plane-slices.ts'
import { cellView } from '../stack/cell-view.ts'
import { getEnabledViewport, RENDERING_ENGINE_ID } from '../stack/viewports.ts'

/** Planes that stand closer than this are the same, as a cosine. */
const PARALLEL = 0.9999

/** The slice of what the viewport shows on which the drawing lies or has lain, if any. Slices count from 1. */
export function sliceOfDrawing(viewportId: string, drawing: Annotation): number | undefined {
  const viewport = getEnabledViewport(viewportId)
  if (!(viewport instanceof BaseVolumeViewport)) return (cellView(viewportId)?.imageIds().indexOf(drawnOn(drawing) ?? '') ?? -1) + 1 || undefined
  const [point] = pointsOf(drawing.data)
  const normal = drawing.metadata?.viewPlaneNormal as Vector3 | undefined
  const isInPlane = normal && Math.abs(dot(viewport.getCamera().viewPlaneNormal as Vector3, normal)) > PARALLEL
  return isInPlane && point && viewport.getFrameOfReferenceUID() === drawnOn(drawing) ? sliceThrough(viewport as BaseVolumeViewport & Types.IVolumeViewport, point) : undefined
}

/** How close to a drawing the mouse must be to grab it, in px. The toolkit uses the same distance. */
const MOUSE_REACH_PX = 6

/** A finger hides what it points at. In the toolkit it reaches three times as far, and could neither draw nor scroll beside a drawing. */
export const FINGER_REACH_PX = 12

export const isByFinger = ({ type }: Event): boolean => type === String(Enums.Events.TOUCH_START)

export const reachOf = (press: Event): number => (isByFinger(press) ? FINGER_REACH_PX : MOUSE_REACH_PX)

const toolsOf = (viewportId: string): readonly AnnotationTool[] =>
  Object.values(ToolGroupManager.getToolGroupForViewport(viewportId, RENDERING_ENGINE_ID)?.getToolInstances() ?? {}).filter((tool) => tool instanceof AnnotationTool)

/** The drawing that a press at this position would grab. `place` is in px from the upper left corner of the viewport. */
export function drawingAt(viewportId: string, place: readonly [x: number, y: number], reach = MOUSE_REACH_PX): Annotation | undefined {
  const element = getEnabledViewport(viewportId)?.element
  for (const tool of element ? toolsOf(viewportId) : []) {
    const drawn = annotation.state.getAnnotations(tool.getToolName(), element!)
    const near = (tool.filterInteractableAnnotationsForElement(element!, drawn) ?? []).find(
      (each) =>
        tool.getHandleNearImagePoint(element!, each, [...place], reach) ||
        tool.isPointNearTool(element!, each, [...place], reach, 'mouse'),
    )
    if (near) return near
  }
  return undefined
}

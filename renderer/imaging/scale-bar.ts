/** The scale bar of a viewport. */
import { utilities } from '@cornerstonejs/core'
import { annotation as toolkitAnnotations, ToolGroupManager } from '@cornerstonejs/tools'
import { redrawAnnotations } from './annotations-of-cell.ts'
import { pixelSpacingOfImage } from './pixel-geometry.ts'
import { toolGroupIdForViewport } from './tool-groups.ts'
import { TOOL } from './tool-table.ts'
import { getStackViewport, type StackViewport } from './viewports.ts'

type ScaleBar = { readonly data: { readonly viewportId?: string }; readonly annotationUID?: string }

/**
 * The toolkit keeps the bar as an annotation that it makes once for each viewport, in the frame of reference of the
 * first series. Under another series it is not found, so it is made anew here.
 */
function placeScaleBar(viewport: StackViewport): void {
  const { state } = toolkitAnnotations
  const ofTool = state.getAllAnnotations().filter(({ metadata }) => metadata?.toolName === TOOL.scaleOverlay)
  for (const bar of ofTool as ScaleBar[]) {
    if (bar.data.viewportId === viewport.id && bar.annotationUID) state.removeAnnotation(bar.annotationUID)
  }
  const { viewPlaneNormal, viewUp } = viewport.getCamera()
  const bar = {
    metadata: {
      toolName: TOOL.scaleOverlay,
      FrameOfReferenceUID: viewport.getFrameOfReferenceUID(),
      viewPlaneNormal,
      viewUp,
    },
    data: { viewportId: viewport.id, handles: { points: utilities.getViewportImageCornersInWorld(viewport) } },
  }
  state.addAnnotation(bar as Parameters<typeof state.addAnnotation>[0], viewport.element)
}

/** To be said again for each series that the viewport shows. Without a known pixel size there is no bar. */
export function setViewportScaleOverlayEnabled(viewportId: string, enabled: boolean): void {
  const group = ToolGroupManager.getToolGroup(toolGroupIdForViewport(viewportId))
  const viewport = getStackViewport(viewportId)
  if (!group?.hasTool(TOOL.scaleOverlay) || !viewport) return
  if (enabled && pixelSpacingOfImage(viewport.getCurrentImageId())) {
    group.setToolEnabled(TOOL.scaleOverlay)
    placeScaleBar(viewport)
  } else {
    group.setToolDisabled(TOOL.scaleOverlay)
  }
  redrawAnnotations(viewportId)
}

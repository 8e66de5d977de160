import { ToolGroupManager } from '@cornerstonejs/tools'
import { redrawAnnotations } from './annotations-of-cell.ts'
import { toolGroupIdForViewport } from './tool-groups.ts'
import { TOOL } from './tool-table.ts'

export function setViewportScaleOverlayEnabled(viewportId: string, enabled: boolean): void {
  const group = ToolGroupManager.getToolGroup(toolGroupIdForViewport(viewportId))
  if (!group?.hasTool(TOOL.scaleOverlay)) return
  if (enabled) group.setToolEnabled(TOOL.scaleOverlay)
  else group.setToolDisabled(TOOL.scaleOverlay)
  redrawAnnotations(viewportId)
}

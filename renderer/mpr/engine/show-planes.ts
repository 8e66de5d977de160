import { PlanarRotateTool } from '@cornerstonejs/tools'
import { deselectAnnotations, followRecovery, provideTool, redrawAnnotations } from '../../imaging/index.ts'
import { followDrawings, noteShownImages, restyle, selectedDrawings, setViewportKind } from '../../tools/index.ts'
import { endAll } from '../../ui/index.ts'
import { applyMprControls } from './controls.ts'
import { CrosshairsTool } from './crosshairs-tool.ts'
import { followUndo } from './follow-undo.ts'
import { HandleDotsTool } from './handle-dots-tool.ts'
import { MPR_VIEWPORT_IDS } from './mpr-view.ts'
import { destroyMprViewports, setupMprViewports, type PlaneElements, type PlanesContent } from './mpr-planes.ts'

type ShownPlanes = PlanesContent & {
  readonly elements: PlaneElements
  readonly onReady: () => void
  readonly onFailed: (error: unknown) => void
}

/** The tools that only these planes have, besides those of every cell. */
const PLANE_TOOLS = [CrosshairsTool, HandleDotsTool, PlanarRotateTool]

/** Shows the planes, and shows them again after the graphics were lost. Answers the function that closes them. */
export function showPlanes({ elements, onReady, onFailed, ...content }: ShownPlanes): () => void {
  for (const tool of PLANE_TOOLS) provideTool({ tool })
  const show = async () => {
    try {
      if (!(await setupMprViewports(elements, content))) return
      applyMprControls()
      noteShownImages()
      for (const id of Object.values(MPR_VIEWPORT_IDS)) setViewportKind(id, 'plane')
      onReady()
    } catch (error) {
      onFailed(error)
    }
  }
  void show()
  // A finished drawing gets its colours and widths for good. It is then deselected, so that the next choice of a style
  // is for new drawings.
  const unfollowDrawings = followDrawings({
    onDrawn(drawing) {
      restyle([drawing], {})
      deselectAnnotations([drawing])
    },
  })
  // The toolkit redraws only the plane in which a drawing lies, but all show the dots of the selected one.
  const unfollowSelection = selectedDrawings.subscribe(() => redrawAnnotations())
  const unfollow = followRecovery(() => void show())
  return endAll([unfollow, unfollowSelection, unfollowDrawings, followUndo(), () => destroyMprViewports(elements)])
}

import type { Types } from '@cornerstonejs/core'
import { AnnotationDisplayTool, type Types as ToolTypes } from '@cornerstonejs/tools'
import { colourOfDrawing, selectedDrawings } from '../../tools/index.ts'
import { SCREEN_ONLY } from '../../volume-window/index.ts'
import { svgGroup } from './svg-group.ts'

/**
 * Draws dots on the points of the selected drawing, so that they are easy to find whatever its colour. The other planes
 * have the dots too and so show where the drawing lies.
 */
export class HandleDotsTool extends AnnotationDisplayTool {
  static override toolName = 'HandleDots'

  override renderAnnotation({ viewport }: Types.IEnabledElement, drawing: ToolTypes.SVGDrawingHelper): boolean {
    const [selected, another] = selectedDrawings.getState()
    const points = selected?.data.handles?.points
    if (!selected || another || !points) return false
    const dots = points.map((point) => {
      const [x, y] = viewport.worldToCanvas(point)
      // The shadow that drawings have would show through the dot and darken it.
      const at = `cx="${x.toFixed(1)}" cy="${y.toFixed(1)}" style="filter: none"`
      return `<circle ${at} r="5.5" fill="none" stroke="#00000080"/><circle ${at} r="4" stroke="${colourOfDrawing(selected)}" stroke-width="2"/>`
    })
    svgGroup(drawing, 'handle-dots', '#00000059').innerHTML = `<g ${SCREEN_ONLY}>${dots.join('')}</g>`
    return true
  }
}

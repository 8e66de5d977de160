import type { Types } from '@cornerstonejs/core'
import { AnnotationDisplayTool, type Types as ToolTypes } from '@cornerstonejs/tools'
import { colourOfDrawing, selectedDrawings } from '../../tools/index.ts'
import { svgGroup } from './svg-group.ts'

/**
 * Marks the points by which the selected drawing can be changed, so that they are easy to find whatever its colour. In
 * the other planes they show where it lies.
 */
export class HandleDotsTool extends AnnotationDisplayTool {
  static override toolName = 'HandleDots'

  override renderAnnotation({ viewport }: Types.IEnabledElement, drawing: ToolTypes.SVGDrawingHelper): boolean {
    const [selected, another] = selectedDrawings.getState()
    const points = selected?.data.handles?.points
    if (!selected || another || !points) return false
    svgGroup(drawing, 'handle-dots', '#00000059').innerHTML = points
      .map((point) => {
        const [x, y] = viewport.worldToCanvas(point)
        const at = `cx="${x.toFixed(1)}" cy="${y.toFixed(1)}"`
        return `<circle ${at} r="5.5" stroke="#00000080"/><circle ${at} r="4" stroke="${colourOfDrawing(selected)}" stroke-width="2"/>`
      })
      .join('')
    return true
  }
}

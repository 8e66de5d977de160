import type { Types } from '@cornerstonejs/core'
import { ScaleOverlayTool } from '@cornerstonejs/tools'

/** Kept free between the scale bar and what lies below it. */
const GAP = 12

/** The toolkit's scale bar, drawn above the controls that cover the foot of the image. */
export class CellScaleOverlayTool extends ScaleOverlayTool {
  static override toolName = 'ScaleOverlay'
  private covered = 0

  constructor(...args: ConstructorParameters<typeof ScaleOverlayTool>) {
    super(...args)
    const { computeScaleBounds } = this
    this.computeScaleBounds = (canvasSize, ...rest) => {
      const bounds = computeScaleBounds(canvasSize, ...rest)
      return { ...bounds, height: Math.min(bounds.height, canvasSize.height - this.covered - GAP) }
    }
  }

  override renderAnnotation(enabledElement: Types.IEnabledElement, drawing: Parameters<ScaleOverlayTool['renderAnnotation']>[1]) {
    // Whoever lays controls over the image says on its element how many pixels they take.
    this.covered = Number(enabledElement.viewport.element.dataset.coveredBelow ?? 0)
    return super.renderAnnotation(enabledElement, drawing)
  }
}

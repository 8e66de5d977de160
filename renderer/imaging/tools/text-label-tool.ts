import type { Types as CoreTypes } from '@cornerstonejs/core'
import { annotation, LabelTool, type Types } from '@cornerstonejs/tools'
import { textsOf } from '../texts/text-pass.ts'
import { textStyleOf } from '../texts/tool-texts.ts'

/**
 * Wraps long labels and lets them be grabbed anywhere. In the toolkit's own tool long words run out of the cell. A
 * press on the first letter, or where that letter once stood, begins another label.
 */
export class TextLabelTool extends LabelTool {
  static override toolName = 'Label'

  constructor(...settings: ConstructorParameters<typeof LabelTool>) {
    super(...settings)
    const hold = this.toolSelectedCallback
    // The toolkit's own tool does not tell that a label is about to be moved, as all others do.
    this.toolSelectedCallback = (event, label) => {
      this.createMemo(event.detail.element, label)
      hold(event, label)
    }
  }

  override getHandleNearImagePoint(): undefined {}

  override renderAnnotation = ({ viewport }: CoreTypes.IEnabledElement, svg: Types.SVGDrawingHelper): boolean => {
    const { element, id: viewportId } = viewport
    const texts = textsOf(svg, viewport)
    const labels = this.filterInteractableAnnotationsForElement(element, annotation.state.getAnnotations(TextLabelTool.toolName, element)) ?? []
    for (const label of labels) {
      const { annotationUID = '', data: { label: words, handles } } = label
      const point = handles?.points?.[0]
      if (!words || !point) continue
      const { toolGroupId, toolName } = this
      const style = this.getLinkedTextBoxStyle({ toolGroupId, toolName, viewportId, annotationUID }, label)
      texts.push({ id: annotationUID, corner: viewport.worldToCanvas(point), texts: [words], style: textStyleOf(style) })
    }
    return labels.length > 0
  }
}

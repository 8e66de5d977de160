import type { Types as CoreTypes } from '@cornerstonejs/core'
import { annotation, drawing, LabelTool, type Types } from '@cornerstonejs/tools'
import { sizeOfLines } from '../annotations/text-lines.ts'
import { keepReadable, linesIn, takenSoFar } from '../annotations/text-places.ts'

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
    const all = annotation.state.getAnnotations(TextLabelTool.toolName, element)
    const { covers, texts } = takenSoFar(svg, viewportId)
    const labels = this.filterInteractableAnnotationsForElement(element, all) ?? []
    for (const label of labels) {
      const { annotationUID = '', data: { label: words, handles } } = label
      const point = handles?.points?.[0]
      if (!words || !point) continue
      const { toolGroupId, toolName } = this
      const style = this.getLinkedTextBoxStyle({ toolGroupId, toolName, viewportId, annotationUID }, label)
      const fontSize = String(style.fontSize)
      const lines = linesIn(element, words, fontSize)
      const [left, top] = viewport.worldToCanvas(point)
      const place = keepReadable({ x: left, y: top, ...sizeOfLines(lines, fontSize) }, element, covers)
      if (!place) continue
      texts.push(place)
      drawing.drawTextBox(svg, annotationUID, '1', lines, [place.x, place.y], { ...style, padding: 0 })
    }
    return labels.length > 0
  }
}

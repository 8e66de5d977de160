import { annotation, drawing, ProbeTool } from '@cornerstonejs/tools'
import { placeLines, takenSoFar } from '../annotations/text-places.ts'

/** How far the circle round the point reaches. */
const CIRCLE_PX = 6

/** Writes each value where it can be read. The toolkit's own tool puts it below letters and bars, and on other texts. */
export class ValueProbeTool extends ProbeTool {
  static override toolName = 'Probe'

  constructor(...settings: ConstructorParameters<typeof ProbeTool>) {
    super(...settings)
    const drawAll = this.renderAnnotation
    this.renderAnnotation = (enabled, svg) => {
      const { element, id: viewportId } = enabled.viewport
      const { configuration, toolGroupId, toolName } = this
      const textsOf = configuration.getTextLines
      const values = new Map<unknown, readonly string[]>()
      // Where this answers nothing, the toolkit only draws the circle.
      configuration.getTextLines = (data: unknown, targetId: string) => void values.set(data, textsOf(data, targetId) ?? [])
      let isDrawn: boolean
      try {
        isDrawn = drawAll(enabled, svg)
      } finally {
        configuration.getTextLines = textsOf
      }
      const taken = takenSoFar(svg, viewportId)
      for (const probe of annotation.state.getAnnotations(toolName, element)) {
        const { annotationUID = '', data } = probe
        const texts = values.get(data)
        const point = data.handles?.points?.[0]
        if (!texts?.length || !point) continue
        const style = this.getLinkedTextBoxStyle({ toolGroupId, toolName, viewportId, annotationUID }, probe)
        const [x, y] = enabled.viewport.worldToCanvas(point)
        const circle = { x: x - CIRCLE_PX, y: y - CIRCLE_PX, width: 2 * CIRCLE_PX, height: 2 * CIRCLE_PX }
        const found = placeLines(element, texts, String(style.fontSize), circle, taken)
        if (!found) continue
        taken.texts.push(found.place)
        drawing.drawTextBox(svg, annotationUID, '0', found.lines, [found.place.x, found.place.y], { ...style, padding: 0 })
      }
      return isDrawn
    }
  }
}

import { annotation, ProbeTool } from '@cornerstonejs/tools'

/** Writes each value as the other tools write theirs. The toolkit's own tool puts it below letters and bars, and on other texts. */
export class ValueProbeTool extends ProbeTool {
  static override toolName = 'Probe'

  constructor(...settings: ConstructorParameters<typeof ProbeTool>) {
    super(...settings)
    // By finger, the toolkit reads the value 40 px above the place that was tapped.
    this.configuration.touchCanvasOffset = undefined
    const drawAll = this.renderAnnotation
    this.renderAnnotation = (enabledElement, svgDrawingHelper) => {
      const { configuration, toolGroupId, toolName } = this
      const textsOf = configuration.getTextLines
      const values = new Map<unknown, string[]>()
      // Where this answers nothing, the toolkit only draws the circle.
      configuration.getTextLines = (data: unknown, targetId: string) => void values.set(data, [...(textsOf(data, targetId) ?? [])])
      try {
        return drawAll(enabledElement, svgDrawingHelper)
      } finally {
        configuration.getTextLines = textsOf
        const { element, id: viewportId } = enabledElement.viewport
        for (const probe of annotation.state.getAnnotations(toolName, element)) {
          const { annotationUID = '', data } = probe
          const styleSpecifier = { toolGroupId, toolName, viewportId, annotationUID }
          this.renderLinkedTextBoxAnnotation({ enabledElement, svgDrawingHelper, annotation: probe, styleSpecifier, textLines: values.get(data) ?? [], canvasCoordinates: [] })
        }
      }
    }
  }
}

/**
 * Places texts close to their drawings. The toolkit takes texts for half as large again as they are, and lets them
 * wander off to wherever there is room.
 */
import type { Types as CoreTypes } from '@cornerstonejs/core'
import { AnnotationTool, type Types } from '@cornerstonejs/tools'
import { placeBeside, type Box } from './place-beside.ts'
import { linesOf, sizeOfLines } from './text-lines.ts'

/** The area for texts. It leaves out the left edge, where the buttons of the cell lie. */
const roomIn = ({ clientWidth, clientHeight }: Element): Box => ({ x: 52, y: 4, width: clientWidth - 56, height: clientHeight - 8 })

function boxAround(points: readonly CoreTypes.Point2[]): Box {
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

const EDGE_PX = 4

/** Breaks what the user wrote into lines that fit into the cell. */
export const linesIn = (cell: Element, text: string, fontSize: string): string[] => linesOf(text, fontSize, roomIn(cell).width)

/**
 * The upper left corner for a text that belongs at this point. The text is moved no further than it takes to read it,
 * and not at all where the point is out of sight.
 */
export function keepInView([x, y]: CoreTypes.Point2, lines: readonly string[], fontSize: string, cell: Element): CoreTypes.Point2 {
  const { clientWidth, clientHeight } = cell
  if (x < 0 || y < 0 || x > clientWidth || y > clientHeight) return [x, y]
  const { width, height } = sizeOfLines(lines, fontSize)
  return [Math.max(0, Math.min(x, clientWidth - width - EDGE_PX)), Math.max(0, Math.min(y, clientHeight - height - EDGE_PX))]
}

/** What the toolkit's tools pass on when they write beside a drawing. */
type Writing = {
  readonly enabledElement: CoreTypes.IEnabledElement
  /** The toolkit makes a new one each time that it draws all drawings of the cell. */
  readonly svgDrawingHelper: object
  readonly annotation: Types.Annotation
  readonly styleSpecifier: object
  readonly textLines: readonly string[]
  readonly canvasCoordinates: readonly CoreTypes.Point2[]
  readonly placementPoints?: readonly CoreTypes.Point2[]
}

type Writer = {
  renderLinkedTextBoxAnnotation(writing: Writing): boolean
  getLinkedTextBoxStyle(specifier: object, annotation: Types.Annotation): { readonly fontSize: string }
}

/** The toolkit puts the words this far from the position that it is given. */
const PADDING = 25

/** The boxes of the texts that have been drawn in the same pass. */
const takenIn = new WeakMap<object, Box[]>()

const isArrow = ({ metadata }: Types.Annotation) => metadata?.toolName === 'ArrowAnnotate'

function placeFor(tool: Writer, { enabledElement: { viewport }, annotation, ...writing }: Writing, taken: readonly Box[]): CoreTypes.Point3 {
  // The words of an arrow stand at its tail.
  const points = isArrow(annotation) ? writing.canvasCoordinates.slice(1) : (writing.placementPoints ?? writing.canvasCoordinates)
  const { fontSize } = tool.getLinkedTextBoxStyle(writing.styleSpecifier, annotation)
  const { x, y } = placeBeside(boxAround(points), sizeOfLines(writing.textLines, fontSize), roomIn(viewport.element), taken)
  return viewport.canvasToWorld([x - PADDING, y - PADDING])
}

/** Changes all tools that write beside a drawing. Words that the user has moved stay where they are. */
export function keepTextsClose(): void {
  const writer = AnnotationTool.prototype as unknown as Writer
  const write = writer.renderLinkedTextBoxAnnotation
  writer.renderLinkedTextBoxAnnotation = function (asked) {
    const { annotation, svgDrawingHelper, enabledElement: { viewport } } = asked
    const { handles } = annotation.data
    if (!handles || asked.textLines.length === 0) return write.call(this, asked)
    const { fontSize } = this.getLinkedTextBoxStyle(asked.styleSpecifier, annotation)
    const writing = isArrow(annotation) ? { ...asked, textLines: linesIn(viewport.element, asked.textLines.join(' '), fontSize) } : asked
    const taken = takenIn.get(svgDrawingHelper) ?? []
    takenIn.set(svgDrawingHelper, taken)
    const isFree = !handles.textBox?.hasMoved
    // The toolkit looks for a place of its own, unless it believes that the user has moved the words.
    if (isFree) handles.textBox = { ...handles.textBox, worldPosition: placeFor(this, writing, taken), hasMoved: true } as typeof handles.textBox
    const isWritten = write.call(this, writing)
    if (isFree && handles.textBox) handles.textBox.hasMoved = false
    const { topLeft, bottomRight } = handles.textBox?.worldBoundingBox ?? {}
    if (isWritten && topLeft && bottomRight) taken.push(boxAround([topLeft, bottomRight].map((corner) => viewport.worldToCanvas(corner))))
    return isWritten
  }
}

/** The toolkit thinks that texts are half as large again as they are, and lets them wander off to wherever there is room. */
import type { Types as CoreTypes } from '@cornerstonejs/core'
import { AnnotationTool, type Types } from '@cornerstonejs/tools'
import { placeBeside, type Box } from './place-beside.ts'

/** The tools of a cell lie on its left edge. */
const roomIn = ({ clientWidth, clientHeight }: Element): Box => ({ x: 52, y: 4, width: clientWidth - 56, height: clientHeight - 8 })

function boxAround(points: readonly CoreTypes.Point2[]): Box {
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

const pen = globalThis.document?.createElement('canvas').getContext('2d')

function sizeOf(lines: readonly string[], fontSize: string): Pick<Box, 'width' | 'height'> {
  if (pen) pen.font = `${fontSize} ${getComputedStyle(document.body).fontFamily}`
  return { width: Math.max(...lines.map((line) => pen?.measureText(line).width ?? 0)), height: (lines.length * 1.2 + 0.2) * Number.parseFloat(fontSize) }
}

const WIDEST_PX = 280
const EDGE_PX = 4

/** What the user wrote, in lines that leave the image free. */
export function linesOf(words: string, fontSize: string, cell: Element): string[] {
  const widest = Math.min(WIDEST_PX, roomIn(cell).width)
  return words.split(' ').reduce<string[]>((lines, word) => {
    const longer = [...lines.slice(-1), word].join(' ')
    return sizeOf([longer], fontSize).width <= widest ? [...lines.slice(0, -1), longer] : [...lines, word]
  }, [])
}

/** The upper left corner for a text at this place, which is moved no further than it takes to read it. Nobody reads one whose place is out of sight. */
export function keepInView([x, y]: CoreTypes.Point2, lines: readonly string[], fontSize: string, cell: Element): CoreTypes.Point2 {
  const { clientWidth, clientHeight } = cell
  if (x < 0 || y < 0 || x > clientWidth || y > clientHeight) return [x, y]
  const { width, height } = sizeOf(lines, fontSize)
  return [Math.max(0, Math.min(x, clientWidth - width - EDGE_PX)), Math.max(0, Math.min(y, clientHeight - height - EDGE_PX))]
}

/** What the toolkit's tools ask for when they write beside a drawing. */
type Writing = {
  readonly enabledElement: CoreTypes.IEnabledElement
  /** A new one each time that the cell's drawings are drawn. */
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

/** From the place that the toolkit is told to the words. */
const PADDING = 25

/** By other words, of those that are drawn in the same go. */
const takenIn = new WeakMap<object, Box[]>()

const isArrow = ({ metadata }: Types.Annotation) => metadata?.toolName === 'ArrowAnnotate'

function placeFor(tool: Writer, { enabledElement: { viewport }, annotation, ...writing }: Writing, taken: readonly Box[]): CoreTypes.Point3 {
  // An arrow's words stand where it comes from.
  const points = isArrow(annotation) ? writing.canvasCoordinates.slice(1) : (writing.placementPoints ?? writing.canvasCoordinates)
  const { fontSize } = tool.getLinkedTextBoxStyle(writing.styleSpecifier, annotation)
  const { x, y } = placeBeside(boxAround(points), sizeOf(writing.textLines, fontSize), roomIn(viewport.element), taken)
  return viewport.canvasToWorld([x - PADDING, y - PADDING])
}

/** For every tool that writes. Words that the user has moved stay where he put them. */
export function keepTextsClose(): void {
  const writer = AnnotationTool.prototype as unknown as Writer
  const write = writer.renderLinkedTextBoxAnnotation
  writer.renderLinkedTextBoxAnnotation = function (asked) {
    const { annotation, svgDrawingHelper, enabledElement: { viewport } } = asked
    const { handles } = annotation.data
    if (!handles || asked.textLines.length === 0) return write.call(this, asked)
    const { fontSize } = this.getLinkedTextBoxStyle(asked.styleSpecifier, annotation)
    const writing = isArrow(annotation) ? { ...asked, textLines: linesOf(asked.textLines.join(' '), fontSize, viewport.element) } : asked
    const taken = takenIn.get(svgDrawingHelper) ?? []
    takenIn.set(svgDrawingHelper, taken)
    const isFree = !handles.textBox?.hasMoved
    // As if the user had moved them there, or the toolkit would look for a place of its own.
    if (isFree) handles.textBox = { ...handles.textBox, worldPosition: placeFor(this, writing, taken), hasMoved: true } as typeof handles.textBox
    const isWritten = write.call(this, writing)
    if (isFree && handles.textBox) handles.textBox.hasMoved = false
    const { topLeft, bottomRight } = handles.textBox?.worldBoundingBox ?? {}
    if (isWritten && topLeft && bottomRight) taken.push(boxAround([topLeft, bottomRight].map((corner) => viewport.worldToCanvas(corner))))
    return isWritten
  }
}

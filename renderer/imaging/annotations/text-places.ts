/**
 * Places texts close to their drawings. The toolkit takes texts for half as large again as they are, and lets them
 * wander off to wherever there is room.
 */
import type { Types as CoreTypes } from '@cornerstonejs/core'
import { AnnotationTool, type Types } from '@cornerstonejs/tools'
import { redrawAnnotations } from './annotations.ts'
import { placeBeside, type Box } from './place-beside.ts'
import { linesOf, sizeOfLines } from './text-lines.ts'
import { isArrow, wordsPlaceOf } from './words-place.ts'

const MARGIN_PX = 4

/** How far the narrow column of buttons reaches into each cell. */
const BUTTONS_PX = 48

/** How far the buttons reach into a viewport where there are more of them, by its id. */
const covered = new Map<string, number>()

/** Tells how far buttons reach into a viewport from its left edge, so that no text is put beneath them. Answers the function that ends it. */
export function keepTextsOff(viewportId: string, px: number): () => void {
  covered.set(viewportId, px)
  redrawAnnotations(viewportId)
  return () => {
    covered.delete(viewportId)
    redrawAnnotations(viewportId)
  }
}

/** The area for texts. */
function roomIn({ clientWidth, clientHeight }: Element, buttonsPx = BUTTONS_PX): Box {
  const x = buttonsPx + MARGIN_PX
  return { x, y: MARGIN_PX, width: clientWidth - x - MARGIN_PX, height: clientHeight - 2 * MARGIN_PX }
}

function boxAround(points: readonly CoreTypes.Point2[]): Box {
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

const isWithin = ({ x, y, width, height }: Box, [left, top]: CoreTypes.Point2) => left >= x && left <= x + width && top >= y && top <= y + height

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
  return [Math.max(0, Math.min(x, clientWidth - width - MARGIN_PX)), Math.max(0, Math.min(y, clientHeight - height - MARGIN_PX))]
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
  getHandleNearImagePoint(cell: HTMLDivElement, annotation: Types.Annotation, place: CoreTypes.Point2, proximity: number): unknown
  getLinkedTextBoxStyle(specifier: object, annotation: Types.Annotation): { readonly fontSize: string }
}

/** The toolkit puts the words this far from the position that it is given. */
const PADDING = 25

/** The boxes of the texts that have been drawn in the same pass. */
const takenIn = new WeakMap<object, Box[]>()

function placeFor(tool: Writer, { enabledElement: { viewport }, annotation, ...writing }: Writing, taken: readonly Box[]): CoreTypes.Point3 {
  const { fontSize } = tool.getLinkedTextBoxStyle(writing.styleSpecifier, annotation)
  const size = sizeOfLines(writing.textLines, fontSize)
  const at = ([x, y]: CoreTypes.Point2) => viewport.canvasToWorld([x - PADDING, y - PADDING])
  const moved = wordsPlaceOf(annotation)
  if (moved) {
    const [x, y] = viewport.worldToCanvas(moved as CoreTypes.Point3)
    return at([x - size.width / 2, y - size.height / 2])
  }
  // The words of an arrow stand at its tail.
  const points = isArrow(annotation) ? writing.canvasCoordinates.slice(1) : (writing.placementPoints ?? writing.canvasCoordinates)
  const { x, y } = placeBeside(boxAround(points), size, roomIn(viewport.element, covered.get(viewport.id)), taken)
  return at([x, y])
}

/** The words of a drawing on screen, in px of the cell. */
export function wordsIn(cell: Element, { annotationUID }: Types.Annotation): Box | undefined {
  const words = cell.querySelector(`.svg-layer g[data-annotation-uid="${annotationUID}"] text`)?.getBoundingClientRect()
  const { left, top } = cell.getBoundingClientRect()
  return words && { x: words.x - left, y: words.y - top, width: words.width, height: words.height }
}

/** Changes all tools that write beside a drawing. */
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
    // The toolkit looks for a place of its own, unless it believes that the user has moved the words.
    handles.textBox = { ...handles.textBox, worldPosition: placeFor(this, writing, taken), hasMoved: true } as typeof handles.textBox
    const isWritten = write.call(this, writing)
    handles.textBox!.hasMoved = false
    const { topLeft, bottomRight } = handles.textBox!.worldBoundingBox ?? {}
    if (isWritten && topLeft && bottomRight) taken.push(boxAround([topLeft, bottomRight].map((corner) => viewport.worldToCanvas(corner))))
    return isWritten
  }

  const find = writer.getHandleNearImagePoint
  writer.getHandleNearImagePoint = function (cell, annotation, place, ...reach) {
    const { handles } = annotation.data
    const words = handles?.textBox && wordsIn(cell, annotation)
    if (words && isWithin(words, place)) {
      handles.activeHandleIndex = null
      return handles.textBox
    }
    // The toolkit remembers where the words stood last. That may have been in another cell, or before they were hidden.
    delete handles?.textBox?.worldBoundingBox
    return find.call(this, cell, annotation, place, ...reach)
  }
}

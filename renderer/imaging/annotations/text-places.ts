/**
 * Places texts close to their drawings. The toolkit takes texts for half as large again as they are, and lets them
 * wander off to wherever there is room.
 */
import type { Types as CoreTypes } from '@cornerstonejs/core'
import { AnnotationTool, type Types } from '@cornerstonejs/tools'
import { coversOn } from './covers.ts'
import { overlap, placeBeside, placeNear, type Box, type Taken } from './place-beside.ts'
import { linesOf, sizeOfLines } from './text-lines.ts'
import { isArrow, wordsPlaceOf } from './words-place.ts'

const MARGIN_PX = 4

/** How far the narrow column of buttons reaches into each cell. */
const BUTTONS_PX = 48

/** How far the scroll bar reaches into it from the other side. */
const SCROLL_BAR_PX = 22

/** The area for texts. */
function roomIn({ clientWidth, clientHeight }: Element, buttonsPx = BUTTONS_PX): Box {
  const x = buttonsPx + MARGIN_PX
  return { x, y: MARGIN_PX, width: clientWidth - x - MARGIN_PX - SCROLL_BAR_PX, height: clientHeight - 2 * MARGIN_PX }
}

function boxAround(points: readonly CoreTypes.Point2[]): Box {
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

const isWithin = ({ x, y, width, height }: Box, [left, top]: CoreTypes.Point2) => left >= x && left <= x + width && top >= y && top <= y + height

/** Breaks a text into lines that fit into the cell. */
export const linesIn = (cell: Element, text: string, fontSize: string, widest = Infinity): string[] =>
  linesOf(text, fontSize, Math.min(widest, roomIn(cell).width))

/** How wide the lines of a text may be. They are narrow where it has no place otherwise. */
const WIDTHS = [Infinity, 160, 100] as const

/**
 * Where a text is drawn that belongs at this place. It is moved no further than it takes to read it, and not at all where it is wholly
 * out of sight. Answers undefined where it would be hidden everywhere.
 */
export function keepReadable(place: Box, cell: Element, covers: readonly Box[], buttonsPx?: number): Box | undefined {
  const { clientWidth: width, clientHeight: height } = cell
  return overlap(place, { x: 0, y: 0, width, height }) ? placeNear(place, roomIn(cell, buttonsPx), covers) : place
}

/** Breaks texts that belong to a shape into lines, and finds the place beside it where these can be read. There may be none. */
export function placeLines(cell: Element, texts: readonly string[], fontSize: string, shape: Box, taken: Taken) {
  for (const widest of WIDTHS) {
    const lines = texts.flatMap((text) => linesIn(cell, text, fontSize, widest))
    const place = placeBeside(shape, sizeOfLines(lines, fontSize), [roomIn(cell), roomIn(cell, 0)], taken)
    if (place) return { lines, place }
  }
  return undefined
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

/** What the texts that are drawn in the same pass must keep clear of. */
const takenIn = new WeakMap<object, { readonly covers: readonly Box[]; readonly texts: Box[] }>()

/** What covers the texts that are drawn in this pass. Without `others` that is whatever lies on the cell. */
export function takenSoFar(svgDrawingHelper: object, viewportId: string, others?: readonly Box[]) {
  const taken = takenIn.get(svgDrawingHelper) ?? { covers: others ?? coversOn(viewportId), texts: [] }
  takenIn.set(svgDrawingHelper, taken)
  return taken
}

function placeFor(tool: Writer, { enabledElement: { viewport }, annotation, ...writing }: Writing, taken: Taken): CoreTypes.Point3 | undefined {
  const { fontSize } = tool.getLinkedTextBoxStyle(writing.styleSpecifier, annotation)
  const size = sizeOfLines(writing.textLines, fontSize)
  const at = (place: Box | undefined) => place && viewport.canvasToWorld([place.x - PADDING, place.y - PADDING])
  const moved = wordsPlaceOf(annotation)
  if (moved) {
    const [x, y] = viewport.worldToCanvas(moved as CoreTypes.Point3)
    return at(keepReadable({ x: x - size.width / 2, y: y - size.height / 2, ...size }, viewport.element, taken.covers))
  }
  // The words of an arrow stand at its tail.
  const points = isArrow(annotation) ? writing.canvasCoordinates.slice(1) : (writing.placementPoints ?? writing.canvasCoordinates)
  return at(placeBeside(boxAround(points), size, [roomIn(viewport.element), roomIn(viewport.element, 0)], taken))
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
    const texts = isArrow(annotation) ? [asked.textLines.join(' ')] : asked.textLines
    const taken = takenSoFar(svgDrawingHelper, viewport.id)
    const placed = (widest: number) => {
      const writing = { ...asked, textLines: texts.flatMap((text) => linesIn(viewport.element, text, fontSize, widest)) }
      const worldPosition = placeFor(this, writing, taken)
      return worldPosition && { writing, worldPosition }
    }
    let found: ReturnType<typeof placed>
    for (const widest of WIDTHS) found ??= placed(widest)
    // Half a figure could be taken for another one, so it is rather left out.
    if (!found) return false
    const { writing, worldPosition } = found
    // The toolkit looks for a place of its own, unless it believes that the user has moved the words.
    handles.textBox = { ...handles.textBox, worldPosition, hasMoved: true } as typeof handles.textBox
    const isWritten = write.call(this, writing)
    handles.textBox!.hasMoved = false
    const { topLeft, bottomRight } = handles.textBox!.worldBoundingBox ?? {}
    if (isWritten && topLeft && bottomRight) taken.texts.push(boxAround([topLeft, bottomRight].map((corner) => viewport.worldToCanvas(corner))))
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

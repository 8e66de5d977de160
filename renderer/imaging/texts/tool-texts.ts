/** Has the texts of the toolkit's tools written by us, and lets the hand take hold of them wherever they stand. */
import type { Types as CoreTypes } from '@cornerstonejs/core'
import { AnnotationTool, type Types } from '@cornerstonejs/tools'
import { boxAround, boxAt, type Box } from '#shared/geometry/box.ts'
import { pointOn } from '#shared/geometry/clip-line.ts'
import { distanceInView, type Point } from '#shared/geometry/view-place.ts'
import { isInHand } from '../annotations/annotation-events.ts'
import { textsOf, type AskedText } from './text-pass.ts'
import { isArrow, wordsPlaceOf } from './words-place.ts'
import type { TextStyle } from './write-text.ts'

/** What the toolkit's tools pass on when they write beside a drawing. */
type Writing = {
  readonly enabledElement: CoreTypes.IEnabledElement
  readonly svgDrawingHelper: Types.SVGDrawingHelper
  readonly annotation: Types.Annotation
  readonly styleSpecifier: object
  readonly textLines: readonly string[]
  readonly canvasCoordinates: readonly CoreTypes.Point2[]
  readonly placementPoints?: readonly CoreTypes.Point2[]
}

type ToolkitStyle = Readonly<Record<string, unknown>>

type Writer = {
  renderLinkedTextBoxAnnotation(writing: Writing): boolean
  getHandleNearImagePoint(cell: HTMLDivElement, annotation: Types.Annotation, place: CoreTypes.Point2, proximity: number): unknown
  getLinkedTextBoxStyle(specifier: object, annotation: Types.Annotation): ToolkitStyle
}

export const textStyleOf = ({ fontSize, color, background, lineWidth }: ToolkitStyle): TextStyle =>
  ({ fontPx: Number.parseFloat(String(fontSize)), color: String(color), background: String(background ?? ''), wayPx: Number(lineWidth) || 0 })

const TARGET_PX = 48
const SHAFT_PX = 8

/** The words of an arrow stand at its tail. They must hide neither its head nor what it points to. */
function besideArrow([tip = [0, 0], tail = tip]: readonly Point[]): Pick<AskedText, 'part' | 'at' | 'keepsOff'> {
  const length = distanceInView(tip, tail) || 1
  const square = (share: number, side: number) => boxAt(pointOn([tip, tail], share), { width: side, height: side })
  const shaft = Array.from({ length: Math.ceil(length / 2 / SHAFT_PX) }, (_, step) => square((step * SHAFT_PX) / length, SHAFT_PX))
  return { part: [[pointOn([tip, tail], 0.5), tail]], at: boxAround([tail]), keepsOff: [...shaft, square(-TARGET_PX / 2 / length, TARGET_PX)] }
}

const isWithin = ({ x, y, width, height }: Box, [left, top]: CoreTypes.Point2) => left >= x && left <= x + width && top >= y && top <= y + height

/** The words of a drawing on screen, in px of the cell. */
export function wordsIn(cell: Element, { annotationUID }: Types.Annotation): Box | undefined {
  const words = cell.querySelector(`.svg-layer g[data-annotation-uid="${annotationUID}"] text`)?.getBoundingClientRect()
  const { left, top } = cell.getBoundingClientRect()
  return words && { x: words.x - left, y: words.y - top, width: words.width, height: words.height }
}

/** Changes all tools that write beside a drawing. */
export function keepTextsClose(): void {
  const writer = AnnotationTool.prototype as unknown as Writer
  writer.renderLinkedTextBoxAnnotation = function ({ annotation, svgDrawingHelper, enabledElement: { viewport }, styleSpecifier, textLines, canvasCoordinates, placementPoints }) {
    const style = this.getLinkedTextBoxStyle(styleSpecifier, annotation)
    const { annotationUID, data: { handles } } = annotation
    if (!annotationUID || !handles || textLines.length === 0 || !style.visibility) return false
    // The toolkit's tools take hold of the words by this record.
    handles.textBox ??= { hasMoved: false } as NonNullable<typeof handles.textBox>
    const moved = wordsPlaceOf(annotation)
    textsOf(svgDrawingHelper, viewport).push({
      id: annotationUID,
      texts: textLines,
      style: textStyleOf(style),
      isInHand: isInHand(annotation),
      ...(moved && { wanted: viewport.worldToCanvas([...moved]) }),
      ...(isArrow(annotation) ? besideArrow(canvasCoordinates) : placementPoints && { at: boxAround(placementPoints) }),
    })
    return true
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

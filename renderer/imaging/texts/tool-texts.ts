/** Has the texts of the toolkit's tools written by us, and lets the hand take hold of them wherever they stand. */
import type { Types as CoreTypes } from '@cornerstonejs/core'
import { AnnotationTool, type Types } from '@cornerstonejs/tools'
import { boxAround, boxAt, type Box } from '#shared/geometry/box.ts'
import { pointOn } from '#shared/geometry/clip-line.ts'
import { distanceInView, type Point } from '#shared/geometry/view-place.ts'
import { isInHand } from '../annotations/annotation-events.ts'
import { mannerOf } from '../annotations/manners.ts'
import { textsOf, type AskedText } from './text-pass.ts'
import { wordsPlaceOf } from './words-place.ts'
import type { TextStyle } from './write-text.ts'

type ToolkitStyle = Readonly<Record<string, unknown>>

export const textStyleOf = ({ fontSize, color, background, lineWidth }: ToolkitStyle): TextStyle =>
  ({ fontPx: Number.parseFloat(String(fontSize)), color: String(color), background: String(background ?? ''), wayPx: Number(lineWidth) || 0 })

const TARGET_PX = 48

/** The words of an arrow stand at its tail. They must not hide what it points to. */
function besideArrow([tip = [0, 0], tail = tip]: readonly Point[]): Pick<AskedText, 'part' | 'at' | 'keepsOff'> {
  const target = pointOn([tip, tail], -TARGET_PX / 2 / (distanceInView(tip, tail) || 1))
  return { part: [[pointOn([tip, tail], 0.5), tail]], at: boxAround([tail]), keepsOff: [boxAt(target, { width: TARGET_PX, height: TARGET_PX })] }
}

const VERTEX_PX = 90

/**
 * The figure of an angle stands near its vertex, or near the middle between two lines. Further away it would seem to be that of another joint.
 * Of several angles at one joint, such as a knee, those with a short side have their figure beside that, and so on the side that they measure.
 */
function besideAngle([a = [0, 0], b = a, c = b, d]: readonly Point[]): Pick<AskedText, 'part' | 'reach' | 'orAt'> {
  const [from, to] = d ? [pointOn([a, b], 0.5), pointOn([c, d], 0.5)] : [a, c]
  const vertex = d ? pointOn([from, to], 0.5) : b
  const away = (end: Point) => distanceInView(vertex, end)
  const [short, long] = away(a) < away(c) ? [a, c] : [c, a]
  const hasShortSide = !d && away(short) < Math.min(VERTEX_PX, away(long) / 2)
  return { part: [[vertex, from], [vertex, to]], reach: VERTEX_PX, ...(hasShortSide && { orAt: boxAround([short]) }) }
}

const BESIDE = { tail: besideArrow, vertex: besideAngle }

const isWithin = ({ x, y, width, height }: Box, [left, top]: CoreTypes.Point2) => left >= x && left <= x + width && top >= y && top <= y + height

/** The words of a drawing on screen, in px of the cell. */
export function wordsIn(cell: Element, { annotationUID }: Types.Annotation): Box | undefined {
  const words = cell.querySelector(`.svg-layer g[data-annotation-uid="${annotationUID}"] text`)?.getBoundingClientRect()
  const { left, top } = cell.getBoundingClientRect()
  return words && { x: words.x - left, y: words.y - top, width: words.width, height: words.height }
}

/** Changes all tools that write beside a drawing. */
export function keepTextsClose(): void {
  const writer = AnnotationTool.prototype
  writer['renderLinkedTextBoxAnnotation'] = function ({ annotation, svgDrawingHelper, enabledElement: { viewport }, styleSpecifier, textLines, canvasCoordinates, placementPoints }) {
    const style = this.getLinkedTextBoxStyle(styleSpecifier, annotation)
    const { annotationUID, data: { handles } } = annotation
    if (!annotationUID || !handles || textLines.length === 0 || !style.visibility) return false
    // The toolkit's tools take hold of the words by this record.
    handles.textBox ??= { hasMoved: false } as NonNullable<typeof handles.textBox>
    const moved = wordsPlaceOf(annotation)
    const { textAt } = mannerOf(annotation.metadata?.toolName)
    textsOf(svgDrawingHelper, viewport).push({
      id: annotationUID,
      texts: textLines,
      style: textStyleOf(style),
      isInHand: isInHand(annotation),
      ...(moved && { wanted: viewport.worldToCanvas([...moved]) }),
      ...(placementPoints && { at: boxAround(placementPoints) }),
      ...(textAt && BESIDE[textAt](canvasCoordinates)),
    })
    return true
  }

  const find = writer.getHandleNearImagePoint
  writer.getHandleNearImagePoint = function (cell, annotation, place, ...reach) {
    const { handles } = annotation.data
    const words = handles?.textBox && wordsIn(cell, annotation)
    if (words && isWithin(words, place)) {
      handles.activeHandleIndex = null
      return handles.textBox as Types.ToolHandle
    }
    // The toolkit remembers where the words stood last. That may have been in another cell, or before they were hidden.
    delete handles?.textBox?.worldBoundingBox
    return find.call(this, cell, annotation, place, ...reach)
  }
}

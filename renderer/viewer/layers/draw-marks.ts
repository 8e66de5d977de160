import { cellView, frameIndexOf, headerOfImage } from '../../imaging/index.ts'
import { shapeOf, type Attributes, type MarkShape } from './mark-shapes.ts'
import { isMeant, type LoadedPresentation } from '../state/presentations.ts'

/** For layers that name no colour. This one can be seen on bright and on dark images. */
const USUAL_COLOUR = 'rgb(255, 200, 87)'
const TEXT_SIZE = 14
const LINE_HEIGHT = 18

export function svgElement(tag: string, attributes: Attributes, children: readonly (Node | string)[] = []): SVGElement {
  const made = document.createElementNS('http://www.w3.org/2000/svg', tag)
  for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, String(value))
  made.append(...children)
  return made
}

function nodeOf(shape: MarkShape, colour: string, isFilled: boolean): SVGElement {
  if (shape.tag !== 'text') {
    const inside: Attributes = isFilled ? { fill: colour, 'fill-opacity': 0.25 } : { fill: 'none' }
    const paint: Attributes = shape.isDot ? { fill: colour } : { ...inside, stroke: colour, 'stroke-width': 1.5 }
    return svgElement(shape.tag, { ...shape.attributes, ...paint })
  }
  const [x, y] = shape.at
  const first = shape.isBelow ? y + TEXT_SIZE : y
  const paint = { 'font-family': 'system-ui, sans-serif', 'font-size': TEXT_SIZE, fill: colour, stroke: '#000', 'stroke-width': 3, 'paint-order': 'stroke' }
  return svgElement('text', paint, shape.lines.map((line, at) => svgElement('tspan', { x, y: first + at * LINE_HEIGHT }, [line])))
}

/** Draws the marks that a saved presentation has on the image on screen, in px of the cell. */
export function drawMarks(viewportId: string, { graphics, layers }: LoadedPresentation, withTexts = true): readonly SVGElement[] {
  const view = cellView(viewportId)
  const imageId = view?.imageId()
  if (!view || !imageId) return []
  const image = { sopInstanceUID: String(headerOfImage(imageId)?.SOPInstanceUID), frame: frameIndexOf(imageId) + 1 }
  return graphics.filter((graphic) => isMeant(graphic, image)).flatMap((graphic) => {
    const shape = shapeOf(graphic, view.placeOfPixel)
    if (!shape || (shape.tag === 'text' && !withTexts)) return []
    const rgb = layers.find(({ name }) => name === graphic.layer)?.colorRgb
    return [nodeOf(shape, rgb ? `rgb(${rgb.join(', ')})` : USUAL_COLOUR, graphic.filled === true)]
  })
}
